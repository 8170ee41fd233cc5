import { mergeDownload } from '../../../domain/encounterMerge'
import { hasFieldsLike, hasList } from '../../../page/http/answers'
import type { EncounterTransaction, VisitRecord } from '../../../records/encounter'
import type { ConceptRecord, FormRecord } from '../../../records/metadata'
import type { PatientRecord } from '../../../records/patient'
import { grouped } from '../../store/groupedWrite'
import type { GroupedWrite } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { withGoneMembers } from '../atServer'
import { hasLeftVisit, VISIT, visitWrite, visitWrites } from '../visitOf'
import { ENCOUNTERS_OF, type ListedEncounters, lookForEarlier, noteLacking } from './earlierRecords'
import { preparePatient } from './preparePatient'
import type { Pull } from './pullServices'

interface ObjectKind<T> {
  /** Where the plain record stands, of kinds over which a server may fail when it no longer has them. */
  readonly plainAddress?: 'encounterUrl'
  /** What is due, where the store would take any record in its place. */
  readonly accepts?: (data: unknown) => boolean
  /** The identifier that the push event of such a record has, when this device can change it. */
  recordUuid?(object: T): string
  /** `uuid` is the first identifier in the object's path. */
  writes(object: T, pull: Pull, uuid: string): readonly GroupedWrite[] | Promise<readonly GroupedWrite[]>
}

export const patientWrites = (patient: PatientRecord, { types }: Pull) => [
  grouped('createPatient', { patient: preparePatient(patient, types) }),
]

export const patientPath = (uuid: string) => `/openmrs/ws/rest/v1/patient/${encodeURIComponent(uuid)}?v=full`

const patient: ObjectKind<PatientRecord> = {
  recordUuid: ({ uuid }) => uuid,
  /**
   * Once voided, a patient is no longer found, and the error log could not name whose encounter the server refuses. Until
   * that is settled she stays, but without her numbers: somebody else may have them by now.
   */
  writes: async (object, pull) => {
    if (!object.voided) return [...patientWrites(object, pull), ...lookForEarlier(pull, object.uuid)]
    if (!(await hasUnsentEncounter(object, pull))) return patientWrites(object, pull)
    return [
      ...patientWrites({ ...object, voided: false, identifiers: [] }, pull),
      grouped('postponeObject', { url: patientPath(object.uuid), category: 'patient', uuid: object.uuid }),
    ]
  },
}

async function hasUnsentEncounter({ uuid }: PatientRecord, { database, services }: Pull): Promise<boolean> {
  const stored = await storeOf(services).getEncountersByPatientUuid(uuid, { withoutObservations: true }, database)
  const uuids = stored.map(({ encounter }) => encounter.encounterUuid)
  return (await services.eventQueue.unsentAmong(database, uuids)).size > 0
}

const encounter: ObjectKind<EncounterTransaction> = {
  plainAddress: 'encounterUrl',
  recordUuid: ({ encounterUuid }) => encounterUuid,
  writes: async (object, { services, database, isFilled }) => {
    const [ofVisit, stored] = await Promise.all([
      visitWrites(services, object),
      // To look for each encounter would make the download of a new device longer.
      isFilled ? storeOf(services).getEncounterByEncounterUuid(object.encounterUuid ?? '', database) : undefined,
    ])
    const before = stored?.encounter
    const ofFormerVisit = before && hasLeftVisit(before, object) ? await visitWrites(services, before) : []
    const whole = before ? await withGoneMembers(services, object, before.observations) : object
    return [...ofVisit, ...ofFormerVisit, grouped('insertEncounterData', mergeDownload(before, whole))]
  },
}

const visit: ObjectKind<VisitRecord> = { writes: object => [visitWrite(object)] }
const encountersOf: ObjectKind<ListedEncounters> = { accepts: hasList('results'), writes: noteLacking }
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
  [ENCOUNTERS_OF, encountersOf],
  ['LabOrderResults', labResults],
  ['offline-concepts', concept],
  ['addressHierarchy', address],
  ['parentAddressHierarchy', address],
  ['forms', form],
])

/** How the object of an event is stored, by the event's category. Events of any other category only count as read. */
export const kindOf = (category: string) => kinds.get(category)
