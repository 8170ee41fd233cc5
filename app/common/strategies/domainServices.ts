import type { Diagnosis } from '../domain/diagnosis'
import type { DiseaseTemplate } from '../domain/diseaseTemplates/diseaseTemplate'
import type { EmptyEncounter } from '../domain/emptyEncounter'
import type { DrugOrder } from '../domain/orders/drugOrder'
import type { PatientContextRecord } from '../domain/patient/patientContextMapper'
import type { AccessionConfig } from '../domain/results/accessions'
import type { LabResults } from '../domain/results/labAccessions'
import type { RequestOptions } from '../page/http/http'
import type { Envelope, NamedRecord, Results } from '../records/common'
import type {
  DiagnosisRecord,
  DrugOrderRecord,
  EncounterDraft,
  EncounterTransaction,
  ObservationRecord,
  VisitRecord,
} from '../records/encounter'
import type { ConceptRecord, FormRecord, LoginLocation, ReferenceRow } from '../records/metadata'
import type { PatientRecord } from '../records/patient'
import type { PatientSearchAnswer } from '../records/patientSearch'
import type { DateValue } from '../util/dates/dateUtil'
import type { ObservationQueries } from './observationQueries'

/** What the screens ask for data. Who answers, the device or the server, is chosen once for a page. */

type Answer<T = unknown> = Promise<Envelope<T>>
/** What the device answers in the place of a record or a list that only the server has. */
type NothingOnDevice = Results<never>

export interface EncounterQuery {
  readonly patientUuid: string
  readonly providerUuids: readonly string[]
  readonly encounterDateTimeFrom?: string | null
  readonly encounterDateTimeTo?: string | null
  readonly [field: string]: unknown
}

export interface EncounterDomainService {
  /** Completes the record in place, as a save would, without saving it. */
  buildEncounter(encounter: EncounterDraft): EncounterDraft
  /** The device knows the default type by its name alone, which is the `data` of a stored entry. */
  getEncounterType(
    programUuid?: string | null,
    loginLocationUuid?: string | null,
  ): Promise<NamedRecord | (ReferenceRow<string> & { readonly uuid?: undefined }) | undefined>
  create(encounter: EncounterDraft): Answer<EncounterTransaction>
  /** The patient's active encounter, or an empty one. */
  find(query: EncounterQuery): Answer<EncounterTransaction | EmptyEncounter>
  findByEncounterUuid(encounterUuid: string): Answer<EncounterTransaction | NothingOnDevice>
  getEncountersForEncounterType(patientUuid: string, encounterTypeUuid: string): Answer<Results<object>>
  getDigitized(patientUuid: string): Answer<Results<object>>
  delete(encounterUuid: string, reason: string): Answer
  /** The encounters of a visit, of one day if that is given. */
  search(visitUuid: string, encounterDate?: string): Answer
  discharge(encounter: EncounterDraft): Answer
  /** Whether this device has saved something for a patient that the server doesn't know yet. */
  hasUnsent(patientUuid: string): Promise<boolean>
}

export interface VisitDomainService {
  getVisit(uuid: string, representation?: string): Answer<object>
  endVisit(visitUuid: string): Answer
  /** In the online client only. */
  endVisitAndCreateEncounter?(visitUuid: string, encounter: EncounterDraft): Answer
  updateVisit(visitUuid: string, attributes: object): Answer
  createVisit(visitDetails: object): Answer<object>
  getVisitSummary(visitUuid: string): Answer<object>
  getVisitType(): Answer
  search(query: {
    readonly patient: string
    readonly v?: string
    readonly includeInactive?: boolean
  }): Answer<Results<VisitRecord>>
}

export interface ObservationDomainService extends ObservationQueries {
  getByUuid(observationUuid: string): Answer<ObservationRecord | NothingOnDevice>
  fetchForEncounter(
    encounterUuid: string,
    conceptNames: readonly string[],
  ): Answer<readonly ObservationRecord[] | NothingOnDevice>
  fetchForPatientProgram(
    patientProgramUuid: string,
    conceptNames: readonly string[],
    scope?: string,
  ): Answer<readonly ObservationRecord[] | NothingOnDevice>
  getObsRelationship(targetObsUuid: string): Answer<object>
}

export interface ConceptQuery {
  readonly name: string
  locale?: string
  readonly v?: string
  readonly [field: string]: unknown
}

export interface ComputedValues {
  readonly encounterModifierObservations?: readonly ObservationRecord[]
  readonly drugOrders?: readonly DrugOrderRecord[]
  readonly [field: string]: unknown
}

export interface ConceptDomainService {
  /** @param uuid On a device, the one that is meant: a hospital may have replaced a set by another of its name. */
  getConcept(query: ConceptQuery, cache?: boolean, uuid?: string): Answer<Results<ConceptRecord>>
  /** What the server works out from values that are not saved yet. A device answers them as they are. */
  getComputedValue(data: ComputedValues): Answer<ComputedValues>
  getObsTemplatesForProgram(programUuid: string): Answer<Results<{ readonly mappings?: readonly NamedRecord[] }>>
}

export interface ConsultationDiagnoses {
  pastDiagnoses: Diagnosis[]
  savedDiagnosesFromCurrentEncounter: Diagnosis[]
}

export interface DiagnosedConsultation {
  readonly encounterUuid?: string | null
  /** As it was loaded. */
  readonly encounter?: object
}

export interface DiagnosisDomainService {
  getDiagnoses(patientUuid: string, visitUuid?: string): Answer<readonly DiagnosisRecord[]>
  getAllFor(searchTerm: string): Answer
  deleteDiagnosis(obsUuid: string): Answer
  getDiagnosisConceptSet(): Answer<Partial<Results<ConceptRecord>>>
  getPastAndCurrentDiagnoses(
    patientUuid: string,
    encounterUuid?: string | null,
  ): Promise<ConsultationDiagnoses | Envelope>
  populateDiagnosisInformation<T extends DiagnosedConsultation>(
    patientUuid: string,
    consultation: T,
  ): Promise<T & ConsultationDiagnoses>
}

export interface LabResultQuery extends AccessionConfig {
  readonly patientUuid?: string
  readonly numberOfVisits?: number
  readonly visitUuids?: readonly string[]
}

export interface LabResultDomainService {
  getAllForPatient(query: LabResultQuery): Promise<LabResults>
}

export interface TreatmentDomainService {
  getPrescribedAndActiveDrugOrders(
    patientUuid: string,
    numberOfVisits?: number | null,
    getOtherActive?: boolean | null,
    visitUuids?: readonly string[] | null,
    startDate?: DateValue,
    endDate?: DateValue,
    getEffectiveOrdersOnly?: boolean | '' | null,
  ): Answer<{ readonly visitDrugOrders?: readonly DrugOrder[] }>
  getConfig(): Promise<Envelope | undefined>
  getNonCodedDrugConcept(): Promise<string | undefined>
  getActiveDrugOrders(patientUuid: string, fromDate?: DateValue, toDate?: DateValue): Promise<DrugOrder[]>
  /** All that the patient has ever been prescribed, as far as it is known here. */
  getDrugOrdersOfAllTime(patientUuid: string): Promise<readonly DrugOrderRecord[]>
  getPrescribedDrugOrders(
    patientUuid: string,
    includeActiveVisit?: boolean,
    numberOfVisits?: number,
    fromDate?: DateValue,
    toDate?: DateValue,
  ): Promise<DrugOrder[]>
  getAllDrugOrdersFor(
    patientUuid: string,
    includeConceptSet?: string | null,
    excludeConceptSet?: string | null,
    isActive?: boolean | null,
    patientProgramUuid?: string | null,
  ): Promise<readonly DrugOrderRecord[]>
  voidDrugOrder(drugOrder: { readonly uuid?: string | null }): Promise<unknown>
}

export interface OrderTypeDomainService {
  readonly orderTypes: readonly NamedRecord[]
  loadAll(): Promise<unknown>
  getOrderTypeUuid(orderTypeName: string): string | undefined
}

export interface DiseaseTemplateDomainService {
  getLatestDiseaseTemplates(
    patientUuid: string,
    diseaseTemplates: readonly object[],
    startDate?: DateValue,
    endDate?: DateValue,
  ): Promise<DiseaseTemplate[] | Envelope>
  getAllDiseaseTemplateObs(
    patientUuid: string,
    diseaseName: string,
    startDate?: DateValue,
    endDate?: DateValue,
  ): Promise<DiseaseTemplate | Envelope>
}

export interface PatientDomainService {
  getPatient(uuid: string): Answer<PatientRecord>
  getRelationships(patientUuid: string): Answer<Partial<Results<object>>>
  findPatients(parameters: object): Answer<readonly object[]>
  search(query?: string, offset?: number, identifier?: string): Promise<PatientSearchAnswer>
  getPatientContext(
    patientUuid: string,
    personAttributeTypes?: readonly string[],
    extraIdentifierTypes?: readonly string[],
  ): Answer<PatientContextRecord>
  /** On the device only. */
  getRecentPatients?(duration?: number | null): Promise<PatientSearchAnswer>
  /** On the device only: the photos that the server doesn't have yet, as addresses, by patient. */
  getUnsentPhotos?(patientUuids: readonly string[]): Promise<ReadonlyMap<string, string>>
}

export interface FormDomainService {
  /** One version of each form: the one that the encounter was filled in with, else the latest. */
  getFormList(encounterUuid?: string | null): Answer<readonly FormRecord[]>
  /** With its definition. */
  getFormDetail(formUuid: string): Answer<FormRecord | undefined>
  getAllForms(): Answer<readonly FormRecord[]>
  getFormTranslations(): Promise<readonly never[]>
}

export interface LocationDomainService {
  getAllByTag(tags?: string, operator?: string): Answer<Results<LoginLocation>>
  getByUuid(uuid: string): Promise<LoginLocation>
  getLoggedInLocation(): Promise<LoginLocation>
  getVisitLocation(loginLocationUuid: string): Promise<{ readonly data?: { readonly uuid: string } }>
}

export interface LocaleDomainService {
  /** Codes of languages, separated by commas. */
  allowedLocalesList(): Promise<Envelope<string> | undefined>
}

export interface ConfigurationDomainService {
  getConfigurations(names: readonly string[]): Promise<Readonly<Record<string, unknown>>>
}

export interface ConfigFileSource {
  readonly holdsMerged?: boolean
  /** The options are those of a request, where one is made. */
  loadConfig(url: string, contextPath: string, options?: RequestOptions): Answer
}

export interface DomainServices {
  readonly DateTimeFormatter: { getDateWithoutTime(date?: DateValue): string | null }
  readonly appInfoStrategy: { getVersion(): string | number }
  readonly configurationService: ConfigurationDomainService
  readonly conceptSetService: ConceptDomainService
  readonly diagnosisService: DiagnosisDomainService
  readonly diseaseTemplateService: DiseaseTemplateDomainService
  readonly encounterService: EncounterDomainService
  readonly formService: FormDomainService
  readonly labOrderResultService: LabResultDomainService
  readonly loadConfigService: ConfigFileSource
  readonly localeService: LocaleDomainService
  readonly locationService: LocationDomainService
  readonly observationsService: ObservationDomainService
  readonly orderTypeService: OrderTypeDomainService
  readonly patientService: PatientDomainService
  readonly treatmentService: TreatmentDomainService
  readonly visitService: VisitDomainService
}
