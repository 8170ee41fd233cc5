import { Prescriber } from '../../../app/clinical/treatment/testTreatment'
import { orderTest, withdrawTest } from '../../../app/common/domain/consultation/testOrder'
import { Diagnosis } from '../../../app/common/domain/diagnosis'
import { recordOf } from '../../../app/common/domain/observationFilter'
import type { DiagnosisRecord } from '../../../app/common/records/encounter'
import { runningEncounter } from '../../../app/common/strategies/recording/runningEncounter'
import { Impressions } from '../../../app/common/uiHelper/gallery/impressions'
import { conceptOf } from '../../../sandbox/server/hospital/cases/chart'
import type { Dice } from '../../../sandbox/server/hospital/seed'
import type { TestDevice } from '../../device/testDevice'
import { diagnosisKey, noteOf, subjectOf } from '../facts'
import type { Change } from '../ledger'
import { prescribe } from './drugs'
import type { Entered, Workplace } from './workplace'

const TAKEN_BACK = 0.3
const DIAGNOSES = ['Tired', 'Thin']
const TESTS = ['Haemoglobin', 'Urea'].map(conceptOf)
const IMPRESSION = conceptOf('Impression')

type Enter = (seat: Seat, dice: Dice, change: number) => Entered

/** Each window asks questions of its own first: two answers that nobody has seen together both stand. */
const observe: Enter = ({ consultation, questions }, dice, change) => {
  const concept = conceptOf(dice.pick(questions))
  const records = consultation.observations.map(recordOf)
  const old = records.find(each => each.concept.uuid === concept.uuid)
  const isCleared = old !== undefined && dice.chance(TAKEN_BACK)
  const next = { ...old, concept, value: isCleared ? '' : noteOf(change) }
  consultation.observations = [...records.filter(each => each !== old), next]
  return { kind: 'observation', what: concept.uuid, change: isCleared ? undefined : change }
}

const diagnose: Enter = ({ consultation }, dice, change) => {
  const name = dice.pick(DIAGNOSES)
  const old = consultation.savedDiagnosesFromCurrentEncounter.find(
    each => diagnosisKey(each.toRecord() as DiagnosisRecord) === name,
  )
  const isRemoved = old !== undefined && dice.chance(TAKEN_BACK)
  const row = old ?? new Diagnosis({ name }, 'PRIMARY', 'PRESUMED')
  Object.assign(row, { comments: noteOf(change), voided: isRemoved })
  if (old) old.isDirty = true
  else consultation.newlyAddedDiagnoses.push(Object.assign(row, { isNonCodedAnswer: true }))
  return { kind: 'diagnosis', what: name, change: isRemoved ? undefined : change }
}

const orderTests: Enter = ({ consultation }, dice, change) => {
  const concept = dice.pick(TESTS)
  const old = consultation.orders.find(each => each.isStanding && each.concept.uuid === concept.uuid)
  const isWithdrawn = old !== undefined && dice.chance(TAKEN_BACK)
  if (isWithdrawn) withdrawTest(consultation.orders, concept.uuid)
  else {
    orderTest(consultation.orders, { concept })
    consultation.orders.find(each => each.isStanding && each.concept.uuid === concept.uuid)?.setNote(noteOf(change))
  }
  return { kind: 'test', what: concept.uuid, change: isWithdrawn ? undefined : change }
}

/** A window in which the doctor has the consultation of a patient open. */
export class Seat implements Workplace {
  readonly prescriber: Prescriber
  shownAt = 0

  constructor(
    device: TestDevice,
    private readonly patientUuid: string,
    readonly questions: readonly string[],
  ) {
    this.prescriber = new Prescriber(device, patientUuid)
  }

  get consultation() {
    return this.prescriber.consultation
  }

  get encounterUuid() {
    return this.consultation.encounterUuid
  }

  get encounterDateTime() {
    return this.consultation.encounterDateTime
  }

  get errors() {
    return this.prescriber.errors
  }

  async open(comesBack = false): Promise<void> {
    await (comesBack ? this.prescriber.comeBack() : this.prescriber.reload())
  }

  save(): Promise<boolean> {
    return this.prescriber.save()
  }

  async goesInto(): Promise<string | null | undefined> {
    return this.encounterUuid || this.running()
  }

  private async running(): Promise<string | null | undefined> {
    const { patientUuid, prescriber } = this
    return (await runningEncounter(prescriber.page, { patientUuid })).encounterUuid
  }

  /** Writes an impression on a picture. */
  async look(change: number): Promise<Change> {
    const { page } = this.prescriber
    const running = await this.running()
    const impressions = new Impressions(page, this.patientUuid, 'x-ray')
    impressions.text = noteOf(change)
    await impressions.saveImpression()
    if (impressions.hasFailed) throw new Error('The impression was not saved')
    return { subject: subjectOf(String(running ?? (await this.running())), 'observation', IMPRESSION.uuid), change }
  }

  async enter(dice: Dice, change: number): Promise<readonly Entered[]> {
    const entries: Entered[] = []
    for (const board of [observe, diagnose, orderTests]) if (dice.chance(0.5)) entries.push(board(this, dice, change))
    if (dice.chance(0.5)) entries.push(...(await prescribe(this.prescriber, dice, change)))
    return entries
  }

  /** Drugs are a patient's, everything else is an encounter's. */
  changesOf(entries: readonly Entered[]): readonly Change[] {
    return entries.map(({ kind, what, change }) => ({
      subject: subjectOf(kind === 'drug' ? this.patientUuid : String(this.consultation.encounterUuid), kind, what),
      change,
    }))
  }
}
