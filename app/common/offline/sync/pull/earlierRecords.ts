import type { Results } from '../../../records/common'
import { grouped } from '../../store/groupedWrite'
import type { GroupedWrite } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import type { Pull } from './pullServices'

/** The category of a patient's list of encounters. The event log tells of none. */
export const ENCOUNTERS_OF = 'encounters of a patient'

export type ListedEncounters = Results<{ readonly uuid: string }>

const later = (category: string, url: string, uuid = '') => grouped('postponeObject', { url, category, uuid })

const listAddress = ({ constants }: Pull['services'], patientUuid: string) =>
  `${constants.encounterUrl}?patient=${encodeURIComponent(patientUuid)}&v=custom:(uuid)`

/**
 * What has the records of a changed patient looked through once the events are stored. She may have moved here, perhaps
 * not for the first time, or another patient may have been joined to her. The log has told the encounters before that to
 * the devices of the other area, and her drugs would seem to be none. A first download would take hours longer with it.
 */
export const lookForEarlier = ({ isInitial, services }: Pull, patientUuid: string): readonly GroupedWrite[] =>
  isInitial ? [] : [later(ENCOUNTERS_OF, listAddress(services, patientUuid).slice(services.constants.hostURL.length))]

/** What notes those encounters of a patient that the device lacks, and with them her lab results. */
export async function noteLacking(
  { results: encounters }: ListedEncounters,
  { database, services }: Pull,
  patientUuid: string,
): Promise<readonly GroupedWrite[]> {
  const { constants } = services
  const stored = await storeOf(services).getEncountersByPatientUuid(
    patientUuid,
    { withoutObservations: true },
    database,
  )
  const known = new Set(stored.map(({ encounter }) => encounter.encounterUuid))
  const lacking = encounters.filter(({ uuid }) => !known.has(uuid))
  const results = `${constants.zanvikLabOrderResultsUrl}?patientUuid=${encodeURIComponent(patientUuid)}`
  return [
    ...lacking.map(({ uuid }) =>
      later('Encounter', `${constants.offlineZanvikEncounterUrl}${encodeURIComponent(uuid)}?includeAll=true`, uuid),
    ),
    ...(lacking.length ? [later('LabOrderResults', results.slice(constants.hostURL.length))] : []),
  ]
}
