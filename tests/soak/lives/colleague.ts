import { withoutVoided } from '../../../app/common/domain/merge/observations/observationContent'
import { overAfter } from '../../../app/common/domain/orders/drugs/drugTimes'
import { drugOrdersOf, isRunning } from '../../../app/common/domain/orders/drugs/savedOrders'
import type { DrugOrderRecord, EncounterTransaction, ObservationRecord } from '../../../app/common/records/encounter'
import type { SandboxServer } from '../../../sandbox/server'
import { conceptOf } from '../../../sandbox/server/hospital/cases/chart'
import { clock, serverDate } from '../../../sandbox/server/hospital/dates'
import type { Dice } from '../../../sandbox/server/hospital/seed'
import { Refusal } from '../../../sandbox/server/http/answers'
import { drugKey, standing, subjectOf } from '../facts'
import type { Change } from '../ledger'
import { aheadOf, DAYS_GIVEN, DRUGS, isAhead } from './drugs'
import { factsOfLife } from './expectations'

const SESSION = 3_600_000
const MEASURED = conceptOf('Platelet Count')
const FEE = conceptOf('Registration Fee')
const changeOf = ({ uuid }: DrugOrderRecord, action: DrugOrderRecord['action']) => ({ action, previousOrderUuid: uuid })
const DOSING = {
  doseUnits: 'Tablet(s)',
  route: 'Oral',
  frequency: 'Twice a day',
  asNeeded: false,
  quantity: 120,
  quantityUnits: 'Tablet(s)',
  administrationInstructions: '{}',
}

/** Works at the server, and knows nothing of what the device has not sent. */
export class Colleague {
  private encounter: EncounterTransaction | undefined

  constructor(
    private readonly server: SandboxServer,
    private readonly patientUuid: string,
  ) {}

  /** Gives a drug, or changes, refills or stops it, and tells what is taken now and later. The server may refuse it. */
  prescribe(dice: Dice, change: number): readonly Change[] {
    const name = dice.pick(DRUGS)
    const before = this.given(name)
    const orders = this.runningOrders().filter(order => drugKey(order) === name)
    const [taken, refill] = [orders.find(order => !isAhead(order)), orders.find(isAhead)]
    const order = { drugNonCoded: name, duration: DAYS_GIVEN, durationUnits: 'Day(s)' }
    const dosingInstructions = { ...DOSING, dose: change }
    const stop = (old: DrugOrderRecord) =>
      this.save({ ...order, dosingInstructions, ...changeOf(old, 'DISCONTINUE'), dateStopped: clock.now() })
    const isStopped = taken === undefined ? refill !== undefined : dice.chance(0.3)
    if (taken && !refill && !isStopped && dice.chance(0.4)) {
      const scheduledDate = overAfter(new Date(Number(taken.effectiveStopDate)))
      this.save({ ...order, dosingInstructions: taken.dosingInstructions, scheduledDate })
    } else {
      if (refill) stop(refill)
      if (taken && isStopped) stop(taken)
      if (!isStopped) this.save({ ...order, dosingInstructions, ...(taken && changeOf(taken, 'REVISE')) })
    }
    const changes = this.given(name)
    return changes.some((now, at) => now.change !== before[at]?.change) ? changes : []
  }

  private given(drug: string): Change[] {
    const facts = factsOfLife(this.patientUuid, this.server.hospital.encounters.of(this.patientUuid))
    const subjects = [drug, aheadOf(drug)].map(what => subjectOf(this.patientUuid, 'drug', what))
    return subjects.map(subject => ({ subject, change: facts.find(fact => fact.subject === subject)?.change }))
  }

  /** Measures something for the doctor, in his latest encounter; nothing as long as the server has none. */
  measure(change: number): Change | undefined {
    const { accounts, encounters } = this.server.hospital
    const nurse = accounts.find(({ username }) => username === 'nurse')
    const doctors = encounters.of(this.patientUuid).find(each => each.encounterUuid !== this.encounter?.encounterUuid)
    if (!nurse || !doctors) return undefined
    const isMeasured = ({ concept, voided }: ObservationRecord) => !voided && concept.uuid === MEASURED.uuid
    const observation = { concept: MEASURED, ...doctors.observations?.find(isMeasured), value: change }
    this.server.hospital.saveEncounter({ ...doctors, drugOrders: [], observations: [observation] }, nurse)
    return { subject: subjectOf(doctors.encounterUuid, 'observation', MEASURED.uuid), change }
  }

  /** Corrects the fee that the desk has taken last, on a device, which gives all that it sends the time of its save. */
  charge(change: number): Change | undefined {
    const { accounts, encounters } = this.server.hospital
    const nurse = accounts.find(({ username }) => username === 'nurse')
    const isFee = ({ concept }: ObservationRecord) => concept.uuid === FEE.uuid
    for (const visit of encounters.of(this.patientUuid)) {
      const set = withoutVoided(visit.observations ?? []).find(({ groupMembers }) => groupMembers?.some(isFee))
      if (!nurse || !set) continue
      const observationDateTime = serverDate(Number(clock.now()))
      const groupMembers = set.groupMembers?.filter(isFee).map(fee => ({ ...fee, observationDateTime, value: change }))
      const observations = [{ ...set, observationDateTime, groupMembers }]
      this.server.hospital.saveEncounter({ ...visit, drugOrders: [], observations }, nurse)
      return { subject: subjectOf(visit.encounterUuid, 'observation', FEE.uuid), change }
    }
    return undefined
  }

  private runningOrders(): DrugOrderRecord[] {
    const orders = this.server.hospital.encounters.of(this.patientUuid).flatMap(drugOrdersOf)
    return standing(orders).filter(order => isRunning(order, clock.now()))
  }

  /** Answers whether the server has taken it. */
  private save(order: DrugOrderRecord): boolean {
    const { accounts } = this.server.hospital
    const [now, begun] = [
      Number(clock.now()),
      Number(new Date(String(this.encounter?.encounterDateTime).replace('+0530', '+05:30'))),
    ]
    const isOpen = now - begun < SESSION
    const account = accounts.find(({ username }) => username === 'visitor') ?? accounts[0]
    const { encounterUuid = '', encounterDateTime = serverDate(now) } = (isOpen && this.encounter) || {}
    const draft = { patientUuid: this.patientUuid, encounterUuid, encounterDateTime, drugOrders: [order] }
    if (!account) return false
    try {
      this.encounter = this.server.hospital.saveEncounter(draft, account)
      return true
    } catch (failure) {
      if (failure instanceof Refusal) return false
      throw failure
    }
  }
}
