/*
 * Gathers names, texts, privileges, settings and server addresses into one flat object. Most of it
 * is fixed; the stored host, the offline directory and the login location are read from the
 * storage that is passed in. The host is turned into a base address and from there into all server
 * addresses, while the login location ends up in the last path of the reference data. Nothing is
 * kept between calls, so each call reads the storage anew. The groups are spread one after
 * another, and where two of them share a key, the later one wins.
 */
import { authenticatedReferenceDataMap, unAuthenticatedReferenceDataMap } from './referenceDataMaps'
import { hostAddress, serverAddresses } from './serverAddresses'

/**
 * Two different server messages below lead to this one value, so a single comparison recognises
 * both.
 */
export const CONFLICTING_DRUGS = 'MEDICATION_ALREADY_ACTIVE_KEY'

/**
 * These strings are partly keys of entries that may already be stored: after a change to
 * `LoginInformation`, for example, the login location would no longer be found under its old key.
 * `as const` keeps the exact texts in the type.
 */
const storedNames = {
  platform: 'user.platform',
  platformType: { chrome: 'chrome', android: 'android', chromeApp: 'chrome-app', other: 'other' },
  currentUser: 'zanvik.user',
  locationCookieName: 'zanvik.user.location',
  retrospectiveEntryEncounterDateCookieName: 'zanvik.clinical.retrospectiveEncounterDate',
  grantProviderAccessDataCookieName: 'app:clinical:grantProviderAccessData',
  JSESSIONID: 'JSESSIONID',
  LoginInformation: 'LoginInformation',
  encryptionType: { SHA3: 'SHA3' },
  vellicoMetaDataDb: 'metaData',
  defaultVellicoDb: 'Zanvik',
  vellicoVersion: '0.89',
  uuidRegex: '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}',
} as const

/**
 * Spreading copies the outer level only, so nested groups such as `syncStatusMessages` are the
 * same objects in every result. `as const` forbids writing to them when compiling, not when
 * running.
 */
const texts = {
  offlineErrorMessages: {
    networkError:
      'The network connectivity is bad and not able to connect to the server. Please ensure minimum network condition to sync the device',
    openmrsServerError:
      'OpenMRS is down and the device not able to communicate to the server. Please make sure the server is up before Syncing the device',
    openmrsServerDownError:
      'OpenMRS is down and the device not able to communicate to the server. Please ensure the server is up for the first time login and setup.',
    networkErrorForFirstTimeLogin:
      'The device is not connected to the internet. Please ensure minimal connectivity for the first time login and setup.',
    dbNameConditionNotPresent: 'dbNameCondition.json is not present in config',
  },
  syncStatusMessages: {
    syncFailed: 'Sync Failed, Press sync button to try again',
    syncSuccess: 'Data Synced Successfully',
    syncPending: 'Sync Pending, Press Sync button to Sync',
  },
  serverErrorMessages: [
    {
      serverMessage: 'Cannot have more than one active order for the same orderable and care setting at same time',
      clientMessage: CONFLICTING_DRUGS,
    },
    { serverMessage: '[Order.cannot.have.more.than.one]', clientMessage: CONFLICTING_DRUGS },
  ],
} as const

/**
 * Exported by itself for use without a storage. Some of these names also occur in the paths of the
 * reference data, where a plus stands for each space: 'Dosage Frequency' is 'Dosage+Frequency'
 * there. Whoever renames one has to change both.
 */
export const recordNames = {
  allTestsAndPanelsConceptName: 'All_Tests_and_Panels',
  dosageFrequencyConceptName: 'Dosage Frequency',
  dosageInstructionConceptName: 'Dosage Instructions',
  stoppedOrderReasonConceptName: 'Stopped Order Reason',
  consultationNoteConceptName: 'Consultation Note',
  radiologyResultConceptName: 'Radiology Result',
  labOrderNotesConcept: 'Lab Order Notes',
  impressionConcept: 'Impression',
  diagnosisConceptSet: 'Diagnosis Concept Set',
  emrapiConceptMappingSource: 'org.openmrs.module.emrapi',
  dispositionConcept: 'Disposition',
  dispositionNoteConcept: 'Disposition Note',
  ruledOutdiagnosisStatus: 'Ruled Out Diagnosis',
  patientAttributeDateFieldFormat: 'org.openmrs.util.AttributableDate',
  qualifiedByRelationshipType: 'qualified-by',
  abnormalConceptClassName: 'Abnormal',
  unknownConceptClassName: 'Unknown',
  durationConceptClassName: 'Duration',
  conceptDetailsClassName: 'Concept Details',
  imageClassName: 'Image',
  videoClassName: 'Video',
  defaultExtensionName: 'default',
  validationNotesEncounterType: 'VALIDATION NOTES',
} as const

const privileges = {
  retrospectivePrivilege: 'app:clinical:retrospective',
  locationPickerPrivilege: 'app:clinical:locationpicker',
  onBehalfOfPrivilege: 'app:clinical:onbehalf',
  deleteDiagnosisPrivilege: 'app:clinical:deleteDiagnosis',
  grantProviderAccess: 'app:clinical:grantProviderAccess',
  closeVisitPrivilege: 'app:common:closeVisit',
  viewPatientsPrivilege: 'View Patients',
  editPatientsPrivilege: 'Edit Patients',
  addVisitsPrivilege: 'Add Visits',
  deleteVisitsPrivilege: 'Delete Visits',
} as const

/**
 * This group is spread last, so a key added here replaces an equal key of any group before it.
 */
const settings = {
  syncButtonConfiguration: { delay: 1000, repeat: 1 },
  ServerDateTimeFormat: 'YYYY-MM-DDTHH:mm:ssZZ',
  includeAllObservations: false,
  dateDisplayFormat: 'DD-MMM-YYYY',
  messageForNoObservation: 'No observations captured for this visit.',
  messageForNoFulfillment: 'No observations captured for this order.',
  messageForNoDisposition: 'NO_DISPOSTIONS_AVAILABLE_MESSAGE_KEY',
  noNavigationLinksMessage: 'No navigation links available.',
} as const

/**
 * Only reading is asked for, so the browser's `localStorage` fits as well as a plain object with
 * this one method.
 */
interface StoredEntries {
  getItem(key: string): string | null
}

/**
 * Follows `currentLocation.uuid` in the stored login and gives an empty text when any step of that
 * is missing. It never throws over unreadable JSON, since `buildConstants` could not finish then.
 */
function loginLocationUuid(storage: StoredEntries): string {
  try {
    // A missing entry is parsed as the text 'null', which gives null, and the optional steps turn
    // that into ''. An entry '{}' ends the same way, while '{"currentLocation":{"uuid":"ward-7"}}'
    // gives 'ward-7'.
    return JSON.parse(storage.getItem(storedNames.LoginInformation) ?? 'null')?.currentLocation?.uuid ?? ''
  } catch {
    return '' // A page must start whatever is stored; the next login writes the entry anew.
  }
}

/**
 * The names, texts and server addresses that all pages share. A host or login stored later counts from the next page
 * on.
 */
export function buildConstants(storage: StoredEntries) {
  return {
    ...serverAddresses(hostAddress(storage.getItem('host'))),
    offlineRootDir: storage.getItem('offlineRootDir') ?? '',
    unAuthenticatedReferenceDataMap,
    authenticatedReferenceDataMap: authenticatedReferenceDataMap(loginLocationUuid(storage)),
    ...storedNames,
    ...texts,
    ...recordNames,
    ...privileges,
    ...settings,
  }
}

/**
 * Derived from the function, so a key added to any group is known here without a second list to
 * keep up.
 */
export type Constants = ReturnType<typeof buildConstants>
