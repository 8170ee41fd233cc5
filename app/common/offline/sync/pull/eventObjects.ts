import { mergeDownload } from '../../../domain/encounterMerge'
import { hasFieldsLike } from '../../../page/http/answers'
import type { EncounterTransaction, VisitRecord } from '../../../records/encounter'
import type { ConceptRecord, FormRecord } from '../../../records/metadata'
import type { PatientRecord } from '../../../records/patient'
import type { GroupedWrite } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { VISIT, visitWrites } from '../visitOf'
import { grouped } from './groupedWrite'
import { preparePatient } from './preparePatient'
import type { Pull } from './pullServices'

interface ObjectKind<T> {
  /** Where the plain record stands, of kinds over which a server may fail when it no longer has them. */
  readonly plainAddress?: 'encounterUrl'
  /** What is due, where the store would take any record in its place. */
  readonly accepts?: (data: unknown) => boolean
  /**
   * The identifiers, its own first, of the records whose unsent changes on this device it must not meet; none when the
   * device never changes such a record.
   */
  recordUuids?(object: T, pull: Pull): readonly string[] | Promise<readonly string[]>
  /** `uuid` is the first identifier in the object's path. */
  writes(object: T, pull: Pull, uuid: string): readonly GroupedWrite[] | Promise<readonly GroupedWrite[]>
}

export const patientWrites = (patient: PatientRecord, { types }: Pull) => [
  grouped('createPatient', { patient: preparePatient(patient, types) }),
]

const patient: ObjectKind<PatientRecord> = {
  /** Once voided, a patient is no longer found, and the error log could not name whose encounter the server refuses. */
  recordUuids: async ({ uuid, voided }, { services }) => {
    const encounters = voided
      ? await storeOf(services).getEncountersByPatientUuid(uuid, { withoutObservations: true })
      : []
    return [uuid, ...encounters.map(({ encounter }) => encounter.encounterUuid)]
  },
  writes: patientWrites,
}

const encounter: ObjectKind<EncounterTransaction> = {
  plainAddress: 'encounterUrl',
  recordUuids: ({ encounterUuid }) => [encounterUuid],
  writes: async (object, { services, database, isInitial }) => {
    const [ofVisit, stored] = await Promise.all([
      visitWrites(services, object),
      // No screen is open during the first download.
      isInitial ? undefined : storeOf(services).getEncounterByEncounterUuid(object.encounterUuid ?? '', database),
    ])
    return [grouped('insertEncounterData', mergeDownload(stored?.encounter, object)), ...ofVisit]
  },
}

const visit: ObjectKind<VisitRecord> = { writes: object => [grouped('insertVisitData', object)] }
const labResults: ObjectKind<unknown> = {
  accepts: hasFieldsLike(/^(results|tabularResult)$/),
  writes: (results, _, patientUuid) => [grouped('insertLabOrderResults', patientUuid, results)],
}
const concept: ObjectKind<ConceptRecord> = {
  writes: object => [grouped('insertConceptAndUpdateHierarchy', { results: [object] })],
}
const address: ObjectKind<Readonly<Record<string, unknown>>> = {
  writes: entry => [grouped('insertAddressHierarchy', entry)],
}
const form: ObjectKind<FormRecord> = { writes: object => [grouped('insertForm', object)] }

const kinds = new Map<string, ObjectKind<unknown>>([
  ['patient', patient],
  ['Encounter', encounter],
  ['SHREncounter', encounter],
  [VISIT, visit],
  ['LabOrderResults', labResults],
  ['offline-concepts', concept],
  ['addressHierarchy', address],
  ['parentAddressHierarchy', address],
  ['forms', form],
])

/** How the object of an event is stored, by the event's category. Events of any other category only count as read. */
export const kindOf = (category: string) => kinds.get(category)
