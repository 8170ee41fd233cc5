/**
 * Base of every server address: the stored host, or nothing, which makes all addresses relative to the page's own
 * origin.
 */
export function hostAddress(host: string | null): string {
  // Turns a stored host into a base address and builds the app's server addresses on it. The
  // result of the first function is meant as the argument of the second, which puts it in front of
  // nearly every path without checking it. An empty base therefore gives paths that begin with a
  // slash, such as '/openmrs/ws/rest/v1/visit', and the browser completes them with the origin of
  // the page. Nothing is requested or remembered here; equal hosts give equal addresses.
  if (!host) return ''
  return `https://${host.includes(':') && !host.startsWith('[') ? `[${host}]` : host}`
}

/** Every address that the app asks of the server. */
export function serverAddresses(hostURL: string) {
  // The shared beginnings, from here to `eventLog`, end without a slash, so each path added to
  // them has to bring its own.
  const RESTWS_V1 = `${hostURL}/openmrs/ws/rest/v1`
  const core = `${RESTWS_V1}/zanvikcore`
  // This one lies beside 'v1' and not below it, so it cannot be built on `RESTWS_V1`.
  const emrapi = `${hostURL}/openmrs/ws/rest/emrapi`
  // The event log is reached outside '/openmrs', directly under the host.
  const eventLog = `${hostURL}/event-log-service/rest/eventlog`
  // The endings differ, and whoever adds to an address has to know its ending. `baseUrl` closes
  // with a slash and `openmrsUrl` does not; `preprocessedPatientUrl` stops after 'filename=' and
  // takes the bare value next; `conceptSearchByFullNameUrl` has a parameter already, so a further
  // one needs '&' and not '?'. A changed ending would double or drop a character wherever the
  // address is continued.
  return {
    hostURL,
    RESTWS_V1,
    zanvikRESTBaseURL: core,
    openmrsUrl: `${hostURL}/openmrs`,
    baseUrl: `${hostURL}/zanvik_config/openmrs/apps/`,
    customUrl: `${hostURL}/implementation_config/openmrs/apps/`,
    customLocaleUrl: `${hostURL}/zanvik_config/openmrs/i18n/`,
    offlineMetadataUrl: `${hostURL}/offlineMetadata.json`,
    faviconUrl: `${hostURL}/zanvik/favicon.ico`,
    loggingUrl: `${hostURL}/log/`,

    userUrl: `${RESTWS_V1}/user`,
    privilegeUrl: `${RESTWS_V1}/privilege`,
    providerUrl: `${RESTWS_V1}/provider`,
    passwordUrl: `${RESTWS_V1}/password`,
    passwordPolicyUrl: `${core}/globalProperty/passwordPolicyProperties`,
    locationUrl: `${RESTWS_V1}/location`,
    zanvikVisitLocationUrl: `${core}/visitLocation`,

    eventlogFilterUrl: `${RESTWS_V1}/eventlog/filter`,
    eventLogServicePatientUrl: `${eventLog}/events/patient`,
    eventLogServiceEncounterUrl: `${eventLog}/events/encounter`,
    eventLogServiceConceptUrl: `${eventLog}/concepts`,
    eventLogServiceFormUrl: `${eventLog}/forms`,
    addressEventLogServiceUrl: `${eventLog}/getAddressHierarchyEvents`,
    preprocessedPatientFilesUrl: `${RESTWS_V1}/vellico/patientfiles?filter=`,
    preprocessedPatientUrl: `${RESTWS_V1}/vellico/patient?filename=`,

    globalPropertyUrl: `${core}/sql/globalproperty`,
    sqlUrl: `${core}/sql`,
    zanvikSearchUrl: `${core}/search`,
    patientConfigurationUrl: `${core}/config/patient`,
    encounterConfigurationUrl: `${core}/config/zanvikencounter`,
    drugOrderConfigurationUrl: `${core}/config/drugOrders`,
    idgenConfigurationURL: `${RESTWS_V1}/idgen/identifiertype`,
    relationshipTypesUrl: `${RESTWS_V1}/relationshiptype`,
    personAttributeTypeUrl: `${RESTWS_V1}/personattributetype`,
    entityMappingUrl: `${RESTWS_V1}/entitymapping`,
    patientImageUrlByPatientUuid: `${RESTWS_V1}/patientImage?patientUuid=`,

    visitUrl: `${RESTWS_V1}/visit`,
    visitTypeUrl: `${RESTWS_V1}/visittype`,
    visitSummaryUrl: `${core}/visit/summary`,
    endVisitUrl: `${core}/visit/endVisit`,
    endVisitAndCreateEncounterUrl: `${core}/visit/endVisitAndCreateEncounter`,
    bedFromVisit: `${RESTWS_V1}/beds`,

    encounterUrl: `${RESTWS_V1}/encounter`,
    encounterTypeUrl: `${RESTWS_V1}/encountertype`,
    zanvikEncounterUrl: `${core}/zanvikencounter`,
    emrEncounterUrl: `${emrapi}/encounter`,
    dischargeUrl: `${core}/discharge`,
    encounterModifierUrl: `${core}/zanvikencountermodifier`,
    observationsUrl: `${core}/observations`,
    obsRelationshipUrl: `${core}/obsrelationships`,
    formDataUrl: `${RESTWS_V1}/obs`,

    conceptSourceUrl: `${RESTWS_V1}/conceptsource`,
    conceptUrl: `${RESTWS_V1}/concept`,
    conceptSearchByFullNameUrl: `${RESTWS_V1}/concept?s=byFullySpecifiedName`,
    emrapiConceptUrl: `${emrapi}/concept`,
    zanvikConceptAnswerUrl: `${RESTWS_V1}/zanvikconceptanswer`,
    zanvikDiagnosisUrl: `${core}/diagnosis/search`,
    zanvikDeleteDiagnosisUrl: `${core}/diagnosis/delete`,
    diseaseTemplateUrl: `${core}/diseaseTemplates`,
    AllDiseaseTemplateUrl: `${core}/diseaseTemplate`,
    diseaseSummaryPivotUrl: `${core}/diseaseSummaryData`,
    zanvikDispositionByVisitUrl: `${core}/disposition/visit`,
    zanvikDispositionByPatientUrl: `${core}/disposition/patient`,

    ordersUrl: `${RESTWS_V1}/order`,
    orderSetUrl: `${RESTWS_V1}/zanvikorderset`,
    zanvikOrderUrl: `${core}/orders`,
    zanvikDrugOrderUrl: `${core}/drugOrders`,
    zanvikLabOrderResultsUrl: `${core}/labOrderResults`,
    calculateDose: `${core}/calculateDose`,
    drugUrl: `${RESTWS_V1}/drug`,

    programUrl: `${RESTWS_V1}/program`,
    programEnrollPatientUrl: `${RESTWS_V1}/zanvikprogramenrollment`,
    programStateDeletionUrl: `${RESTWS_V1}/programenrollment`,
    programAttributeTypes: `${RESTWS_V1}/programattributetype`,

    // Paths only: the server's own texts hold them this way, and the host is put in front where they are asked for.
    offlineZanvikEncounterUrl: '/openmrs/ws/rest/v1/zanvikcore/zanvikencounter/',
    labResultUploadedFileNameUrl: '/uploaded_results/',
    documentsPath: '/document_images',
  }
}
