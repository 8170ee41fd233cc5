/**
 * Paths of the server's reference data with the key that each answer is stored under, in the order in which they are
 * downloaded.
 */
type ReferenceDataMap = Readonly<Record<string, string>>

/**
 * No host stands in front, so the keys of both maps are the same whichever server is stored.
 */
const V1 = '/openmrs/ws/rest/v1'
/**
 * The name is put in as it is, so it must already be fit for a query: 'mrs.genders' gives a path
 * that ends in 'globalproperty?property=mrs.genders'.
 */
const property = (name: string) => `${V1}/zanvikcore/sql/globalproperty?property=${name}`
/**
 * Neither argument is encoded here. The name needs a plus for each space, as in 'Lab+Order+Notes',
 * and the fields go inside the outer parentheses of `custom`, where inner ones choose the parts of
 * a nested object, as in 'name:(uuid,name)'.
 */
const concept = (name: string, fields: string) =>
  `${V1}/concept?s=byFullySpecifiedName&name=${name}&v=custom:(${fields})`

/** What the login screen needs. */
export const unAuthenticatedReferenceDataMap: ReferenceDataMap = {
  [`${V1}/location?tags=Login+Location&s=byTags&v=default`]: 'LoginLocations',
  [property('locale.allowed.list')]: 'LocaleList',
}

/**
 * A function, because the last path depends on where the user has logged in. Text keys like these
 * keep the order in which they are written, so a new entry belongs at the place where its download
 * is due, and two equal paths would merge into one. The location is encoded so that a character
 * such as '&' cannot begin another parameter; an empty one leaves the path ending in
 * 'entityUuid='.
 */
export const authenticatedReferenceDataMap = (loginLocationUuid: string): ReferenceDataMap => ({
  [`${V1}/idgen/identifiertype`]: 'IdentifierTypes',
  '/openmrs/module/addresshierarchy/ajax/getOrderedAddressHierarchyLevels.form': 'AddressHierarchyLevels',
  [property('mrs.genders')]: 'Genders',
  [property('zanvik.encountersession.duration')]: 'encounterSessionDuration',
  [property('zanvik.relationshipTypeMap')]: 'RelationshipTypeMap',
  [`${V1}/zanvikcore/config/zanvikencounter?callerContext=REGISTRATION_CONCEPTS`]: 'RegistrationConcepts',
  [`${V1}/relationshiptype?v=custom:(aIsToB,bIsToA,uuid)`]: 'RelationshipType',
  [`${V1}/personattributetype?v=custom:(uuid,name,sortWeight,description,format,concept)`]: 'PersonAttributeType',
  [`${V1}/entitymapping?mappingType=loginlocation_visittype&s=byEntityAndMappingType`]:
    'LoginLocationToVisitTypeMapping',
  [`${V1}/zanvikcore/config/patient`]: 'PatientConfig',
  [concept('Consultation+Note', 'uuid,name,answers')]: 'ConsultationNote',
  [concept('Lab+Order+Notes', 'uuid,name')]: 'LabOrderNotes',
  [concept('Impression', 'uuid,name')]: 'RadiologyImpressionConfig',
  [concept('All_Tests_and_Panels', 'uuid,name:(uuid,name),setMembers:(uuid,name:(uuid,name))')]:
    'AllTestsAndPanelsConcept',
  [concept('Dosage+Frequency', 'uuid,name,answers')]: 'DosageFrequencyConfig',
  [concept('Dosage+Instructions', 'uuid,name,answers')]: 'DosageInstructionConfig',
  [property('zanvik.encounterType.default')]: 'DefaultEncounterType',
  [concept('Stopped+Order+Reason', 'uuid,name,answers')]: 'StoppedOrderReasonConfig',
  [`${V1}/ordertype`]: 'OrderType',
  [`${V1}/zanvikcore/config/drugOrders`]: 'DrugOrderConfig',
  [property('drugOrder.drugOther')]: 'NonCodedDrugConcept',
  [`${V1}/entitymapping?mappingType=location_encountertype&s=byEntityAndMappingType&entityUuid=${encodeURIComponent(loginLocationUuid)}`]:
    'LoginLocationToEncounterTypeMapping',
})
