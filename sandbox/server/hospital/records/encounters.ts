/*
 * Stores encounters and takes in saves. Those of the invented past are built on demand from the
 * population, and a written one under the same identifier takes precedence, while a deleted one is
 * hidden in either case. `save` runs its checks and lays out observations, diagnoses and orders
 * against what is stored, then enters the encounter in its visit and writes it. As prescriptions
 * belong to the patient rather than to one encounter, a save can change earlier encounters as
 * well.
 */
import type { NamedRecord } from '../../../../app/common/records/common'
import type { DrugOrderRecord, EncounterTransaction } from '../../../../app/common/records/encounter'
import { Refusal } from '../../http/answers'
import { type Account, providerInEncounter } from '../accounts'
import { clock, momentOf, serverDate } from '../dates'
import type { Habits } from '../habits'
import { locationByUuid } from '../locations'
import { layDrugOrders } from '../ordering/drugOrders'
import { refuseTakenOut } from '../ordering/prescribedUnits'
import { layTestOrders } from '../ordering/testOrders'
import type { Population } from '../people/population'
import { defaultEncounterType, encounterTypes } from '../registry'
import { layDiagnoses, layDisposition, layObservations, refuseBlankTexts } from './findings'
import { PastRecords, pastEncounter, pastEncounterUuid } from './history'
import type { Circumstances } from './observationRecord'
import type { Visits } from './visits'

function typeOf({ encounterTypeUuid, encounterType }: EncounterTransaction): NamedRecord {
  // An identifier wins over a name, and the default serves only if neither is sent. Either field
  // may hold an identifier or a name, as both are compared.
  const wanted = encounterTypeUuid ?? encounterType ?? defaultEncounterType
  const type = encounterTypes.find(({ uuid, name }) => uuid === wanted || name === wanted)
  if (!type) throw new Refusal(400, `There is no encounter type ${wanted}`)
  return type
}

export const latestFirst = (one: EncounterTransaction, other: EncounterTransaction): number =>
  String(other.encounterDateTime).localeCompare(String(one.encounterDateTime))

/** The encounters of all patients, and how a save changes them. */
export class Encounters {
  /**
   * Holds whole encounters, including those of the past once a save has changed them.
   */
  private readonly written = new Map<string, EncounterTransaction>()
  private readonly deleted = new Set<string>()
  private readonly past: PastRecords

  constructor(
    private readonly population: Population,
    private readonly visits: Visits,
    private readonly accounts: readonly Account[],
    private readonly habits: Habits,
    private readonly takenOut: Set<string>,
  ) {
    this.past = new PastRecords(population, pastEncounterUuid)
  }

  find(uuid: string): EncounterTransaction | undefined {
    if (this.deleted.has(uuid)) return undefined
    const past = this.past.find(uuid)
    // The past encounter is made at each lookup and not stored, so a change to it lasts only if it
    // goes through `write`.
    return this.written.get(uuid) ?? (past && pastEncounter(this.population.at(past[0]), past[1]))
  }

  /** Somebody's encounters, the latest first. */
  of(patientUuid: string): EncounterTransaction[] {
    const past = this.past.of(this.population.find(patientUuid)?.number)
    // A past encounter that was saved again is in both sources; the set keeps it from appearing
    // twice. The written ones of all patients come along here and are filtered below.
    const uuids = new Set([...past, ...this.written.keys()])
    // Another patient may have been joined to this one, with all that the past had of her.
    const encounters = [...uuids]
      .flatMap(uuid => this.find(uuid) ?? [])
      .filter(each => each.patientUuid === patientUuid)
    return encounters.sort(latestFirst)
  }

  /** The encounter that holds something which is known by its own identifier alone. */
  holding(holds: (encounter: EncounterTransaction) => boolean): EncounterTransaction | undefined {
    for (const uuid of new Set([...this.written.keys(), ...this.past.uuids])) {
      const encounter = this.find(uuid)
      if (encounter && holds(encounter)) return encounter
    }
    return undefined
  }

  delete(uuid: string): void {
    // The content stays in `written`, but `find` checks this set first, and a later save under the
    // same identifier is refused.
    this.deleted.add(uuid)
  }

  write(encounter: EncounterTransaction): void {
    this.written.set(encounter.encounterUuid, encounter)
  }

  /** The encounters that an invented person had before the server started. */
  pastOf(number: number): string[] {
    return this.past.of(number)
  }

  /** Takes a save in, whole or not at all, and answers the encounters that it changed, the saved one first. */
  save(sent: EncounterTransaction, user: Account): EncounterTransaction[] {
    const stored = this.find(sent.encounterUuid)
    // `find` gives undefined for a deleted encounter just as for an unknown one, so without this
    // check the save would go on as if it were new.
    if (this.deleted.has(sent.encounterUuid)) throw new Refusal(409, `Encounter ${sent.encounterUuid} has been deleted`)
    if (stored && stored.patientUuid !== sent.patientUuid)
      throw new Refusal(400, 'Encounter belongs to another patient')
    if (this.habits.refusesBlankTexts)
      refuseBlankTexts([...(sent.observations ?? []), ...(sent.disposition?.additionalObs ?? [])])
    const type = typeOf(sent)
    const at = momentOf(sent.encounterDateTime) ?? clock.now()
    const about = this.circumstancesOf(sent, at, user)
    // Covers the prescriptions of all the patient's encounters. The saved one takes only its own
    // from them, and `keep` spreads the rest.
    const prescriptions = this.prescribe(sent, about)
    const lists = {
      observations: layObservations(stored?.observations ?? [], sent.observations ?? [], about, this.habits),
      zanvikDiagnoses: layDiagnoses(stored?.zanvikDiagnoses ?? [], sent.zanvikDiagnoses ?? [], about, this.habits),
      orders: layTestOrders(stored?.orders ?? [], sent.orders ?? [], at, about),
      drugOrders: prescriptions.filter(order => order.encounterUuid === about.encounterUuid),
    }
    // An encounter that is stored already is placed by its stored form, not by what was sent.
    const visit = this.visits.around(stored ?? sent, at)
    const location = locationByUuid(String(sent.locationUuid))
    const visitType = visit.visitType as NamedRecord
    // The order of the spreads decides: what was sent covers what was stored, and the lists laid
    // out above cover the raw ones in the save. Fields that the save leaves out stay as they were.
    const saved = {
      ...stored,
      ...sent,
      ...about,
      ...lists,
      visitUuid: visit.uuid,
      visitType: visitType.display,
      visitTypeUuid: visitType.uuid,
      encounterType: type.name,
      encounterTypeUuid: type.uuid,
      locationName: location?.name ?? null,
      disposition: layDisposition(stored?.disposition, sent.disposition, about, this.habits),
    }
    // Entering the visit and writing come after the checks above, so that a refusal there stores
    // no encounter.
    this.visits.enter(visit.uuid, saved.encounterUuid, `${type.name} ${about.encounterDateTime.slice(0, 10)}`)
    return this.keep(saved, prescriptions)
  }

  private circumstancesOf(sent: EncounterTransaction, at: Date, user: Account): Circumstances {
    // A provider who has an account is replaced by the account's own form, whatever the save said
    // of them; others pass as sent. With no provider named, the user who saves stands in.
    const known = (provider: NamedRecord) =>
      this.accounts.map(providerInEncounter).find(({ uuid }) => uuid === provider.uuid) ?? provider
    const providers = sent.providers?.length ? sent.providers.map(known) : [providerInEncounter(user)]
    return { encounterUuid: sent.encounterUuid, encounterDateTime: serverDate(at), providers, creatorName: user.name }
  }

  private prescribe(sent: EncounterTransaction, about: Circumstances): readonly DrugOrderRecord[] {
    // Orders of other encounters are needed too, since a save here can stop a prescription made
    // earlier.
    const orders = this.of(sent.patientUuid).flatMap(({ drugOrders = [] }) => drugOrders)
    const all = layDrugOrders(orders, sent.drugOrders ?? [], about, this.habits)
    // Orders are told apart by identity: one that comes back as the same object was there before,
    // and is checked again only if the habits ask for it. Orders of other encounters are not
    // checked.
    const isChecked = (order: DrugOrderRecord) =>
      order.encounterUuid === about.encounterUuid && (this.habits.checksOrdersAgain || !orders.includes(order))
    for (const order of all.filter(isChecked)) refuseTakenOut(order, this.takenOut)
    return all
  }

  /** A prescription that was stopped may stand in an earlier encounter, which then changes too. */
  private keep(saved: EncounterTransaction, prescriptions: readonly DrugOrderRecord[]): EncounterTransaction[] {
    const earlier = this.of(saved.patientUuid).flatMap(encounter => {
      if (encounter.encounterUuid === saved.encounterUuid) return []
      const drugOrders = encounter.drugOrders?.map(
        order => prescriptions.find(({ uuid }) => uuid === order.uuid) ?? order,
      )
      // `map` keeps the order, so both lists can be compared by position. Only a changed stop date
      // counts; otherwise the encounter is neither rewritten nor reported. If a prescription from
      // Monday's encounter is stopped in Friday's, Monday's is returned after Friday's.
      return drugOrders?.some((order, at) => order.dateStopped !== encounter.drugOrders?.[at]?.dateStopped)
        ? [{ ...encounter, drugOrders }]
        : []
    })
    for (const encounter of [saved, ...earlier]) this.write(encounter)
    return [saved, ...earlier]
  }
}
