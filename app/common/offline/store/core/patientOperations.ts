import { sameRecord } from '../../../util/sameRecord'
import { providerOf } from '../errorProvider'
import { forPost } from '../pushShape'
import { insertAddressHierarchy, searchAddress } from './addressHierarchy'
import * as bookkeeping from './bookkeeping'
import type { Databases } from './databases'
import * as encounters from './encounters'
import { getLabOrderResults, insertLabOrderResults } from './labResults'
import { getReferenceData } from './metadata'
import * as observations from './observations'
import type { StoreOperations } from './operations'
import { searchPatients } from './patientSearch'
import * as patients from './patients'
import * as visits from './visits'

/** Operations on a patient database: the one given, or the current one. */
export function patientOperations(databases: Databases, now: () => Date) {
  const db = (database?: string | null) => databases.patients(database)
  return {
    createPatient: (profile, database) => {
      patients.createPatient(db(database), profile)
      return { data: profile.patient.voided ? undefined : profile }
    },
    replacePatient: (read, next, database) =>
      db(database).transaction(() => {
        const isCurrent = sameRecord(patients.getPatientByUuid(db(database), read.patient.uuid), read)
        if (isCurrent) patients.createPatient(db(database), next)
        return isCurrent
      }),
    getPatientByUuid: (uuid, database) => patients.getPatientByUuid(db(database), uuid),
    getPatientByUuidForPost: (uuid, database) => forPost(patients.getPatientByUuid(db(database), uuid)),
    deletePatientData: uuid => patients.deletePatientData(db(), uuid),
    getAttributeTypes: () => patients.getAttributeTypes(db()),
    search: parameters => ({ data: { pageOfResults: searchPatients(db(), parameters, now()) } }),

    insertEncounterData: (encounter, database) => encounters.insertEncounterData(db(database), encounter),
    replaceEncounter: (read, next, database) =>
      db(database).transaction(() => {
        const isCurrent = sameRecord(encounters.getEncounterByEncounterUuid(db(database), read.encounterUuid)?.encounter, read)
        if (isCurrent) encounters.insertEncounterData(db(database), next)
        return isCurrent
      }),
    getEncountersByPatientUuid: patientUuid => encounters.getEncountersByPatientUuid(db(), patientUuid),
    getEncounterByEncounterUuid: (uuid, database) => encounters.getEncounterByEncounterUuid(db(database), uuid),
    getPrescribedAndActiveDrugOrders: query => encounters.getEncountersByVisits(db(), query),
    getActiveEncounter: ({ patientUuid, providerUuids }) => {
      const session = getReferenceData(databases.metaData, 'encounterSessionDuration')?.data
      const encounterType = getReferenceData(databases.metaData, 'DefaultEncounterType')?.data as string | undefined
      return encounters.findActiveEncounter(db(), { patientUuid, providerUuid: providerUuids[0], encounterType }, Number(session), now())
    },

    insertVisitData: (visit, database) => visits.insertVisitData(db(database), visit),
    getVisitByUuid: uuid => visits.getVisitByUuid(db(), uuid),
    getVisitsByPatientUuid: (patientUuid, count) => visits.getVisitsByPatientUuid(db(), patientUuid, count),
    getVisitDetailsByPatientUuid: patientUuid => visits.getVisitDetailsByPatientUuid(db(), patientUuid),

    getObservationsFor: query => observations.getObservationsFor(db(), query),
    getObservationsForVisit: visitUuid => observations.getObservationsForVisit(db(), visitUuid),
    deleteObsByEncounterUuid: (encounterUuid, database) => observations.deleteByEncounterUuid(db(database), encounterUuid),
    insertLabOrderResults: (patientUuid, results, database) => insertLabOrderResults(db(database), patientUuid, results),
    getLabOrderResultsForPatient: query => getLabOrderResults(db(), typeof query === 'string' ? query : query.patientUuid),

    insertAddressHierarchy: (entry, database) => insertAddressHierarchy(db(database), entry),
    searchAddress: query => ({ data: searchAddress(db(), query) }),

    insertLog: (uuid, failedRequestUrl, responseStatus, stackTrace, payload) =>
      bookkeeping.insertLog(db(), {
        uuid,
        failedRequestUrl,
        logDateTime: now(),
        responseStatus,
        stackTrace,
        requestPayload: payload ?? '',
        provider: providerOf(payload) ?? '',
      }),
    getAllLogs: () => bookkeeping.getAllLogs(db()),
    getErrorLogByUuid: (uuid, database) => bookkeeping.getErrorLogByUuid(db(database), uuid) ?? {},
    deleteErrorFromErrorLog: (uuid, database) => bookkeeping.deleteErrorLog(db(database), uuid),

    postponeObject: object => bookkeeping.postponeObject(db(), object),
    getPostponedObjects: database => bookkeeping.getPostponedObjects(db(database)),
    forgetPostponedObject: url => bookkeeping.forgetPostponedObject(db(), url),
  } satisfies Partial<StoreOperations>
}
