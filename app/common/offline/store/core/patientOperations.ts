/*
 * Gathers the operations on a patient database into one flat object, put together from groups by
 * subject. The scope hands out functions instead of databases, so the database is looked up anew
 * at each call: the one named in the call, or else the current one. Many operations just pass
 * their arguments on to the service of a table; others add something from the metadata database,
 * the time, or the wrapping that callers expect. carryOut finds operations by their key and calls
 * them without a `this`, so a key is part of the contract and no function here may rely on `this`.
 */
import type { IdentifierType } from '../../../domain/registration/identifier'
import type { PatientSearchAnswer, PatientSearchParameters } from '../../../records/patientSearch'
import { providerOf } from '../errorProvider'
import type { AtOnce, ObservationQuery } from '../localStore'
import { forPost } from '../pushShape'
import { createPatient, deletePatientData } from './patients'
import type { Scope } from './scope'
import { searchPatients } from './search/patientSearch'
import * as encounterDbService from './tables/encounterDbService'
import * as errorLogDbService from './tables/errorLogDbService'
import * as labOrderResultsDbService from './tables/labOrderResultsDbService'
import * as observationDbService from './tables/observationDbService'
import * as offlineAddressHierarchyDbService from './tables/offlineAddressHierarchyDbService'
import * as patientAttributeDbService from './tables/patientAttributeDbService'
import * as patientDbService from './tables/patientDbService'
import * as postponedObjects from './tables/postponedObjects'
import { getReferenceData } from './tables/referenceDataDbService'
import * as visitDbService from './tables/visitDbService'

/** Operations on a patient database: the one given, or the current one. */
export const patientOperations = (scope: Scope) => ({
  ...ofPatients(scope),
  ...ofEncounters(scope),
  ...ofObservations(scope),
  ...ofVisitsAndResults(scope),
  ...ofAddresses(scope),
  ...ofSynchronisation(scope),
  // The time is read once for a search, so the limit on age of records and the ages shown are
  // reckoned from the same moment.
  search: (parameters: PatientSearchParameters): PatientSearchAnswer => ({
    data: { pageOfResults: searchPatients(scope.patients(), parameters, scope.now()) },
  }),
})

const ofPatients = ({ patients: db, metaData }: Scope) =>
  ({
    // What is answered is the profile as it came in, not one read back. For a voided patient
    // `data` is undefined.
    createPatient: (profile, database?) => {
      createPatient(db(database), profile)
      return { data: profile.patient.voided ? undefined : profile }
    },
    getPatientByUuid: (uuid, database?) => patientDbService.getPatientByUuid(db(database), uuid),
    getPatientByUuidForPost: (uuid, database?) => {
      // The identifier types lie in the metadata database, not with the patient. If none are
      // stored, forPost is given undefined in their place.
      const types = getReferenceData<readonly IdentifierType[]>(metaData(), 'IdentifierTypes')?.data
      return forPost(patientDbService.getPatientByUuid(db(database), uuid), types)
    },
    deletePatientData: uuid => {
      deletePatientData(db(), uuid)
      // The answer is an empty object whether or not the patient had any rows.
      return {}
    },
    getAttributeTypes: () => patientAttributeDbService.getAttributeTypes(db()),
  }) satisfies AtOnce

/**
 * Operations here without a `database` argument work on the current database. Within writeGroup
 * that is the database of the group, since it builds its operations anew with that one as current.
 */
const ofEncounters = ({ patients: db, metaData, now }: Scope) =>
  ({
    insertEncounterData: (encounter, database?) => {
      encounterDbService.insertEncounterData(db(database), encounter)
      return encounter
    },
    getEncountersByPatientUuid: (patientUuid, needs, database?) =>
      encounterDbService.getEncountersByPatientUuid(db(database), patientUuid, needs),
    getEncounterByEncounterUuid: (uuid, database?) =>
      encounterDbService.getEncounterByEncounterUuid(db(database), uuid),
    getPrescribedAndActiveDrugOrders: query => encounterDbService.getEncountersByVisits(db(), query),
    // The first provider alone counts. An empty list makes providerUuid undefined.
    getActiveEncounter: ({ patientUuid, providerUuids: [providerUuid] }) => {
      // Number takes text and numbers alike, so '60' and 60 both give 60. With no duration stored
      // the result is NaN, not 0.
      const minutes = Number(getReferenceData(metaData(), 'encounterSessionDuration')?.data)
      const encounterType = getReferenceData<string>(metaData(), 'DefaultEncounterType')?.data
      return encounterDbService.findActiveEncounter(db(), { patientUuid, providerUuid, encounterType }, minutes, now())
    },
    deleteObsByEncounterUuid: (encounterUuid, database?) =>
      observationDbService.deleteByEncounterUuid(db(database), encounterUuid),
  }) satisfies AtOnce

/** These answer JSON text. */
const ofObservations = ({ patients: db }: Scope) => ({
  getObservationsFor: (query: ObservationQuery) => observationDbService.getObservationsFor(db(), query),
  getObservationsForVisit: (visitUuid: string) => observationDbService.getObservationsForVisit(db(), visitUuid),
})

const ofVisitsAndResults = ({ patients: db }: Scope) =>
  ({
    insertVisitData: (visit, database?) => visitDbService.insertVisitData(db(database), visit),
    getVisitByUuid: uuid => visitDbService.getVisitByUuid(db(), uuid),
    // Without a count, undefined is handed on, and what that means is left to the visit service.
    getVisitsByPatientUuid: (patientUuid, count?) => visitDbService.getVisitsByPatientUuid(db(), patientUuid, count),
    getVisitDetailsByPatientUuid: patientUuid => visitDbService.getVisitDetailsByPatientUuid(db(), patientUuid),
    insertLabOrderResults: (patientUuid, results, database?) =>
      labOrderResultsDbService.insertLabOrderResults(db(database), patientUuid, results),
    // The query may be the bare uuid or an object that holds it. Other fields of the object play
    // no part.
    getLabOrderResultsForPatient: query =>
      labOrderResultsDbService.getLabOrderResultsForPatient(
        db(),
        typeof query === 'string' ? query : query.patientUuid,
      ),
  }) satisfies AtOnce

const ofAddresses = ({ patients: db }: Scope) =>
  ({
    insertAddressHierarchy: (entry, database?) =>
      offlineAddressHierarchyDbService.insertAddressHierarchy(db(database), entry),
    searchAddress: query => ({ data: offlineAddressHierarchyDbService.search(db(), query) }),
  }) satisfies AtOnce

const ofSynchronisation = ({ patients: db, now }: Scope) =>
  ({
    // The provider is worked out from the payload as it came. A missing payload or provider is
    // stored as empty text, so neither field is handed on as null or undefined.
    insertLog: (uuid, failedRequestUrl, responseStatus, stackTrace, payload) => {
      const ofPayload = { requestPayload: payload ?? '', provider: providerOf(payload) ?? '' }
      errorLogDbService.insertLog(db(), {
        uuid,
        failedRequestUrl,
        logDateTime: now(),
        responseStatus,
        stackTrace,
        ...ofPayload,
      })
    },
    getAllLogs: () => errorLogDbService.getLog(db()),
    getErrorLogByUuid: (uuid, database?) => errorLogDbService.getErrorLogByUuid(db(database), uuid),
    deleteErrorFromErrorLog: (uuid, database?) => errorLogDbService.deleteByUuid(db(database), uuid),

    // Postponing and forgetting work on the current database, while the list can be asked of a
    // named one. An object is forgotten by its url, so that is what a caller has to keep.
    postponeObject: object => postponedObjects.postponeObject(db(), object),
    getPostponedObjects: (database?) => postponedObjects.getPostponedObjects(db(database)),
    forgetPostponedObject: url => postponedObjects.forgetPostponedObject(db(), url),
  }) satisfies AtOnce
