import { randomUUID } from 'node:crypto'
import type { EncounterTransaction, VisitRecord } from '../../../../app/common/records/encounter'
import { InvalidSubmission, Refusal } from '../../http/answers'
import { clock, day, momentOf, serverDate } from '../dates'
import type { Habits } from '../habits'
import { locationByUuid } from '../locations'
import type { Population } from '../people/population'
import { visitTypes } from '../registry'
import { PastRecords, pastVisit, pastVisitUuid } from './history'

/** Above those of the past. */
const FIRST_NUMBER = 1_000_000

interface NewVisit {
  readonly patientUuid: string
  readonly type: string
  readonly locationUuid?: unknown
  readonly start: Date
  readonly stop?: Date
}

const isGoingOn = ({ startDatetime, stopDatetime }: VisitRecord, at: Date) =>
  Number(momentOf(startDatetime)) <= at.getTime() && (!stopDatetime || at.getTime() <= Number(momentOf(stopDatetime)))

/** The visits of all patients: those before the server started, and those since. */
export class Visits {
  private readonly written = new Map<string, VisitRecord>()
  private readonly past: PastRecords

  constructor(
    private readonly population: Population,
    private readonly habits: Pick<Habits, 'keepsToOpenVisit'>,
  ) {
    this.past = new PastRecords(population, pastVisitUuid)
  }

  find(uuid: string): VisitRecord | undefined {
    const past = this.past.find(uuid)
    return this.written.get(uuid) ?? (past && pastVisit(this.population.at(past[0]), past[1]))
  }

  /** Somebody's visits, the latest first. */
  of(patientUuid: string): VisitRecord[] {
    const past = this.past.of(this.population.find(patientUuid)?.number)
    const written = [...this.written.values()].filter(
      ({ uuid, patient }) => patient?.uuid === patientUuid && !this.past.find(uuid),
    )
    const visits = [...past.flatMap(uuid => this.find(uuid) ?? []), ...written].filter(({ voided }) => !voided)
    return visits.sort((a, b) => String(b.startDatetime).localeCompare(String(a.startDatetime)))
  }

  /** The visits of those who are in the hospital now. */
  current(): VisitRecord[] {
    return [...this.written.values()].filter(({ stopDatetime, voided }) => !stopDatetime && !voided)
  }

  write(visit: VisitRecord): VisitRecord {
    this.written.set(visit.uuid, visit)
    return visit
  }

  open({ patientUuid, type, locationUuid, start, stop }: NewVisit): VisitRecord {
    const visitType = visitTypes.find(({ uuid, name }) => uuid === type || name === type)
    if (!visitType) throw new Refusal(400, `There is no visit type ${type}`)
    const location = locationByUuid(String(locationUuid))
    const isPast = start.getTime() < Number(clock.now()) - day
    const end = stop ?? (isPast ? new Date(start.getTime() + day / 2) : undefined)
    return this.write({
      uuid: randomUUID(),
      visitId: FIRST_NUMBER + this.written.size,
      display: `${visitType.name} @ ${location?.name} - ${serverDate(start).slice(0, 10)}`,
      patient: { uuid: patientUuid },
      visitType,
      location: location ? { uuid: location.uuid, display: location.name } : null,
      startDatetime: serverDate(start),
      stopDatetime: end ? serverDate(end) : null,
      encounters: [],
      attributes: [],
      voided: false,
    })
  }

  /**
   * Refuses an encounter that lies outside of the visit that it names, or of the one that is open. One that is `stored` is
   * looked for in that visit alone.
   */
  check(encounter: EncounterTransaction, stored?: EncounterTransaction): void {
    const { patientUuid, visitUuid } = encounter
    const named = visitUuid ? this.find(visitUuid) : undefined
    if (visitUuid && !named) throw new Refusal(500, `There is no visit ${visitUuid}`)
    if (named && named.patient?.uuid !== patientUuid)
      throw new InvalidSubmission('Not a visit of this patient', 'visit')
    const visit = named ?? this.openOf(patientUuid)
    if (stored && this.habits.keepsToOpenVisit && stored.visitUuid !== visit?.uuid)
      throw new Refusal(500, `Duplicate entry '${stored.encounterUuid}' for key 'encounter_uuid_index'`)
    const at = momentOf((stored ?? encounter).encounterDateTime) ?? clock.now()
    if (visit && !isGoingOn(visit, at))
      throw new InvalidSubmission('Encounter datetime should be between the visit start and stop dates', 'visit')
  }

  /**
   * The visit to which a saved encounter belongs: the one it names, the one that has room for it, or a new one. What a test
   * writes without a check may lie before the open visit, and then goes into one of its day.
   */
  around(encounter: EncounterTransaction, at: Date): VisitRecord {
    if (at > clock.now()) throw new InvalidSubmission('Encounter datetime cannot be in the future', 'encounterDatetime')
    const named = encounter.visitUuid ? this.find(encounter.visitUuid) : undefined
    if (named) return named
    const { patientUuid, visitType } = encounter
    const open = this.openOf(patientUuid)
    const staysOpen = this.habits.keepsToOpenVisit && !open
    const known = [open, ...this.of(patientUuid)].find(visit => visit && isGoingOn(visit, at))
    if (known && !staysOpen) return known
    const locationUuid = locationByUuid(String(encounter.locationUuid))?.visitLocation
    const visit = this.open({ patientUuid, type: visitType ?? 'OPD', locationUuid, start: at })
    return staysOpen ? this.write({ ...visit, stopDatetime: null }) : visit
  }

  /** The one that takes whatever names no visit. */
  private openOf(patientUuid: string): VisitRecord | undefined {
    return this.habits.keepsToOpenVisit ? this.of(patientUuid).find(({ stopDatetime }) => !stopDatetime) : undefined
  }

  /** Lists an encounter in its visit. */
  enter(visitUuid: string, encounterUuid: string, display: string): void {
    const visit = this.find(visitUuid)
    const encounters = (visit?.encounters ?? []) as { uuid: string }[]
    if (visit && !encounters.some(({ uuid }) => uuid === encounterUuid))
      this.write({ ...visit, encounters: [...encounters, { uuid: encounterUuid, display }] })
  }
}
