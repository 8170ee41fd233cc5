/*
 * Makes sure at run time that the shell offers the methods the app is written against. The table
 * repeats the names of the NativeObjects interfaces as values, and its type ties it to them, so
 * the two can't drift apart unnoticed. requireNativeMethods walks the table and throws at the
 * first gap.
 */
import type { NativeObjects } from './nativeObjects'

/**
 * Asks for each key of the interface: a method that is added there, or a name here that it lacks,
 * fails to compile until both agree. The value true says nothing by itself.
 */
type MethodsOf<T> = Readonly<Record<keyof T, true>>

/** Every method by its name: a type is gone when the app runs. */
export const nativeMethods: { readonly [K in keyof NativeObjects]: MethodsOf<NativeObjects[K]> } = {
  AndroidOfflineService: {
    initSchema: true,
    init: true,
    createPatient: true,
    getPatientByUuid: true,
    deletePatientData: true,
    getAttributeTypes: true,
    search: true,
    insertEncounterData: true,
    insertObservationData: true,
    findEncounterByEncounterUuid: true,
    findActiveEncounter: true,
    getEncountersByPatientUuid: true,
    getEncountersByVisits: true,
    deleteByEncounterUuid: true,
    insertVisitData: true,
    getVisitByUuid: true,
    getVisitsByPatientUuid: true,
    getVisitDetailsByPatientUuid: true,
    getObservationsFor: true,
    getObservationsForVisit: true,
    insertLabOrderResults: true,
    getLabOrderResultsByPatientUuid: true,
    getReferenceData: true,
    insertReferenceData: true,
    getMarker: true,
    insertMarker: true,
    insertAddressHierarchy: true,
    searchAddress: true,
    insertLog: true,
    getAllLogs: true,
    getErrorLogByUuid: true,
    deleteByUuid: true,
  },
  AndroidConfigDbService: { getConfig: true, insertConfig: true },
  AndroidConceptDbService: {
    insertConceptAndUpdateHierarchy: true,
    getConcept: true,
    getConceptByName: true,
    getAllParentsInHierarchy: true,
  },
  AndroidLocationDbService: { getLocationByUuid: true },
  AndroidFormDbService: { insertForm: true, getFormByUuid: true, getAllForms: true },
  AppUpdateService: { getVersion: true, updateApp: true },
}

/** A shell that lacks a method would otherwise look like one that refuses every record. */
export function requireNativeMethods(given: Partial<NativeObjects>): void {
  for (const [object, methods] of Object.entries(nativeMethods))
    for (const method of Object.keys(methods)) {
      // Object.entries gives plain strings as keys, hence the cast. An object that is absent
      // altogether yields undefined instead of a TypeError, so an empty shell is reported as
      // lacking AndroidOfflineService.initSchema.
      const found: unknown = (given as Readonly<Record<string, Readonly<Record<string, unknown>> | undefined>>)[
        object
      ]?.[method]
      if (typeof found !== 'function') throw new Error(`The tablet's shell has no ${object}.${method}`)
    }
}
