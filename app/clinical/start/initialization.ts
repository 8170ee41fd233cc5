import type { ClinicalServices } from '../clinicalServices'
import { ClinicalConstants } from '../constants'
import { loadedNames } from '../settings/knownNames'

const PAGE_CONFIGURATIONS = ['dashboard', 'visit', 'medication']
const REFERENCE_DATA = [
  'patientConfig',
  'encounterConfig',
  'consultationNoteConfig',
  'labOrderNotesConfig',
  'radiologyImpressionConfig',
  'allTestsAndPanelsConcept',
  'dosageFrequencyConfig',
  'dosageInstructionConfig',
  'stoppedOrderReasonConfig',
  'genderMap',
  'relationshipTypeMap',
  'defaultEncounterType',
]

/** What every screen relies on: a user who is logged in, the configuration of that name, and the reference data. */
export async function initialization(services: ClinicalServices, configName?: string): Promise<void> {
  const {
    appService,
    authenticator,
    configurations,
    offlineService,
    offlineStatusService,
    orderTypeService,
    pageAccess,
  } = services
  await authenticator.authenticateUser()
  const suffix = configName || ClinicalConstants.defaultExtensionName
  const started = pageAccess.require(
    'clinical',
    appService.initApp('clinical', { app: true, extension: true }, suffix, PAGE_CONFIGURATIONS),
  )
  // A server is asked for nothing that the user may not have; a device reads everything side by side.
  if (!offlineService.isOfflineApp()) await started
  await Promise.all([started, configurations.load(REFERENCE_DATA), orderTypeService.loadAll()])
  await services.settingNames.tellUnknown(loadedNames(services))
  offlineStatusService.setOfflineOptions()
  if (offlineService.isOfflineApp()) services.syncWatch.keepSynchronised()
}
