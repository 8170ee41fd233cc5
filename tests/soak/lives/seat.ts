import { Prescriber } from '../../../app/clinical/treatment/testTreatment'
import { orderTest, withdrawTest } from '../../../app/common/domain/consultation/testOrder'
import { Diagnosis } from '../../../app/common/domain/diagnosis'
import { recordOf } from '../../../app/common/domain/observationFilter'
import type { DiagnosisRecord, EncounterTransaction } from '../../../app/common/records/encounter'
import { runningEncounter } from '../../../app/common/strategies/recording/runningEncounter'
import { Impressions } from '../../../app/common/uiHelper/gallery/impressions'
import { conceptOf } from '../../../sandbox/server/hospital/cases/chart'
import type { Dice } from '../../../sandbox/server/hospital/seed'
import type { TestDevice } from '../../device/testDevice'
import { diagnosisKey, noteOf, standing, subjectOf } from '../facts'
import type { Change } from '../ledger'
import { prescribe } from './drugs'
import { COUNTED_ELSEWHERE } from './otherDevice'
import type { Entered, Workplace } from './workplace'

const TAKEN_BACK = 0.3
const DIAGNOSES = ['Tired', 'Thin']
const TESTS = ['Haemoglobin', 'Urea'].map(conceptOf)
const IMPRESSION = conceptOf('Impression')

type Enter = (seat: Seat, dice: Dice, change: number) => Entered | readonly Entered[]

/** Those that hold something, of the encounters into which a save goes as into one. */
const holders = ({ written }: Seat, holds: (encounter: EncounterTransaction) => boolean | undefined) =>
  (written.parallel ?? []).filter(holds).map(({ encounterUuid }) => encounterUuid)

/** Each window asks questions of its own first: two answers that nobody has seen together both stand. */
const observe: Enter = (seat, dice, change) => {
  const { consultation, questions } = seat
  const records = consultation.observations.map(recordOf)
  const isCounted = records.some(each => each.concept.uuid === COUNTED_ELSEWHERE.uuid) && dice.chance(0.3)
  const concept = isCounted ? COUNTED_ELSEWHERE : conceptOf(dice.pick(questions))
  const old = records.find(each => each.concept.uuid === concept.uuid)
  const isCleared = old !== undefined && dice.chance(TAKEN_BACK)
  const next = { ...old, concept, value: isCleared ? '' : isCounted ? change : noteOf(change) }
  consultation.observations = [...records.filter(each => each !== old), next]
  const [savedIn] = holders(seat, ({ observations }) => observations?.some(({ uuid }) => uuid === old?.uuid))
  return { kind: 'observation', what: concept.uuid, change: isCleared ? undefined : change, savedIn }
}

const diagnose: Enter = (seat, dice, change) => {
  const { consultation } = seat
  const name = dice.pick(DIAGNOSES)
  const old = consultation.savedDiagnosesFromCurrentEncounter.find(
    each => diagnosisKey(each.toRecord() as DiagnosisRecord) === name,
  )
  const isRemoved = old !== undefined && dice.chance(TAKEN_BACK)
  const row = old ?? new Diagnosis({ name }, 'PRIMARY', 'PRESUMED')
  Object.assign(row, { comments: noteOf(change), voided: isRemoved })
  if (old) old.isDirty = true
  else consultation.newlyAddedDiagnoses.push(Object.assign(row, { isNonCodedAnswer: true }))
  const isOld = (each: DiagnosisRecord) =>
    old?.existingObs ? each.existingObs === old.existingObs : !each.voided && diagnosisKey(each) === name
  const [savedIn] = holders(seat, ({ zanvikDiagnoses }) => zanvikDiagnoses?.some(isOld))
  return { kind: 'diagnosis', what: name, change: isRemoved ? undefined : change, savedIn }
}

const orderTests: Enter = (seat, dice, change) => {
  const { consultation } = seat
  const concept = dice.pick(TESTS)
  const old = consultation.orders.find(each => each.isStanding && each.concept.uuid === concept.uuid)
  const isWithdrawn = old !== undefined && dice.chance(TAKEN_BACK)
  if (isWithdrawn) withdrawTest(consultation.orders, concept.uuid)
  else {
    orderTest(consultation.orders, { concept })
    consultation.orders.find(each => each.isStanding && each.concept.uuid === concept.uuid)?.setNote(noteOf(change))
  }
  const ordered = holders(seat, ({ orders }) => standing(orders).some(order => order.concept.uuid === concept.uuid))
  const entry = { kind: 'test', what: concept.uuid, change: isWithdrawn ? undefined : change } as const
  if (isWithdrawn && ordered.length) return ordered.map(savedIn => ({ ...entry, savedIn }))
  return { ...entry, savedIn: ordered[0] }
}

/** A window in which the doctor has the consultation of a patient open. */
export class Seat implements Workplace {
  readonly prescriber: Prescriber
  shownAt = 0
  written: Partial<EncounterTransaction> = {}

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

  get encounter() {
    return this.consultation.encounter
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
    return this.encounterUuid || (await this.running()).encounterUuid
  }

  private async running(): Promise<Partial<EncounterTransaction>> {
    const { patientUuid, prescriber } = this
    return (await runningEncounter(prescriber.page, { patientUuid })) as Partial<EncounterTransaction>
  }

  /** Writes an impression on a picture. */
  async look(change: number): Promise<Change> {
    const { page } = this.prescriber
    const { encounterUuid } = await this.running()
    const impressions = new Impressions(page, this.patientUuid, 'x-ray')
    impressions.text = noteOf(change)
    await impressions.saveImpression()
    if (impressions.hasFailed) throw new Error('The impression was not saved')
    return {
      subject: subjectOf(String(encounterUuid ?? (await this.running()).encounterUuid), 'observation', IMPRESSION.uuid),
      change,
    }
  }

  async enter(dice: Dice, change: number): Promise<readonly Entered[]> {
    this.written = this.encounterUuid ? (this.encounter as EncounterTransaction) : await this.running()
    const entries: Entered[] = []
    for (const board of [observe, diagnose, orderTests])
      if (dice.chance(0.5)) entries.push(...[board(this, dice, change)].flat())
    if (dice.chance(0.5)) entries.push(...(await prescribe(this.prescriber, dice, change)))
    return entries
  }

  /** Drugs are a patient's, everything else is an encounter's. */
  changesOf(entries: readonly Entered[]): readonly Change[] {
    return entries.map(({ kind, what, change, savedIn = String(this.encounterUuid) }) => ({
      subject: subjectOf(kind === 'drug' ? this.patientUuid : savedIn, kind, what),
      change,
    }))
  }
}
