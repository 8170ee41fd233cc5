import type { EncounterTransaction, VisitRecord } from '../../../records/encounter'
import type { ConceptRecord, FormRecord } from '../../../records/metadata'
import type { PatientRecord } from '../../../records/patient'
import type { GroupedWrite } from '../../store/localStore'
import type { LogEvent } from '../eventLogService'
import { grouped } from './groupedWrite'
import { type KnownTypes, preparePatient } from './preparePatient'

export interface ObjectContext {
  readonly types: KnownTypes
  /** The first identifier in the path of the object. */
  readonly uuid: string
  visitOf(encounter: EncounterTransaction): Promise<VisitRecord | undefined>
}

interface ObjectKind<T> {
  /** The identifier that the push event of such a record has, when this device can change it. */
  recordUuid?(object: T): string
  writes(object: T, context: ObjectContext): readonly GroupedWrite[] | Promise<readonly GroupedWrite[]>
}

const patient: ObjectKind<PatientRecord> = {
  recordUuid: object => object.uuid,
  writes: (object, { types }) => [grouped('createPatient', { patient: preparePatient(object, types) })],
}

const encounter: ObjectKind<EncounterTransaction> = {
  recordUuid: object => object.encounterUuid,
  writes: async (object, { visitOf }) => {
    const visit = await visitOf(object)
    return [grouped('insertEncounterData', object), ...(visit ? [grouped('insertVisitData', visit)] : [])]
  },
}

const labResults: ObjectKind<unknown> = { writes: (results, { uuid }) => [grouped('insertLabOrderResults', uuid, results)] }
const concept: ObjectKind<ConceptRecord> = { writes: object => [grouped('insertConceptAndUpdateHierarchy', { results: [object] })] }
const address: ObjectKind<Readonly<Record<string, unknown>>> = { writes: entry => [grouped('insertAddressHierarchy', entry)] }
const form: ObjectKind<FormRecord> = { writes: object => [grouped('insertForm', object)] }

const SHARED_ENCOUNTER = 'SHREncounter'

/** How the object of an event is stored, by the event's category. Events of any other category only count as read. */
const kinds = new Map<string, ObjectKind<never>>([
  ['patient', patient],
  ['Encounter', encounter],
  [SHARED_ENCOUNTER, encounter],
  ['LabOrderResults', labResults],
  ['offline-concepts', concept],
  ['addressHierarchy', address],
  ['parentAddressHierarchy', address],
  ['forms', form],
])

export const kindOf = (category: string) => kinds.get(category) as ObjectKind<unknown> | undefined

/** Where the object of an event is read. The path comes from outside and must not be able to name another server. */
export function pathOf({ category, object }: LogEvent, uuid: string, encounterPath: string): string {
  if (category === SHARED_ENCOUNTER) return `${encounterPath}${uuid}?includeAll=true`
  if (!/^\/[^/\\\s]/.test(object)) throw new Error(`An event names no path of the server: ${object}`)
  return object
}
