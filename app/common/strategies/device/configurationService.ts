/*
 * Answers configurations by name from the reference data in the local store. A name is turned into
 * its storage key, and the `data` of the record found there is kept for as long as the service
 * lives. What is stored under a key after it was read isn't seen by the same service.
 */
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import { FetchedConfigurations } from '../configurations'
import type { ConfigurationDomainService } from '../domainServices'

/** The keys under which the reference data is stored. */
export const referenceKeys: Readonly<Record<string, string | undefined>> = {
  encounterConfig: 'RegistrationConcepts',
  patientConfig: 'PatientConfig',
  patientAttributesConfig: 'PersonAttributeType',
  dosageFrequencyConfig: 'DosageFrequencyConfig',
  dosageInstructionConfig: 'DosageInstructionConfig',
  stoppedOrderReasonConfig: 'StoppedOrderReasonConfig',
  consultationNoteConfig: 'ConsultationNote',
  labOrderNotesConfig: 'LabOrderNotes',
  defaultEncounterType: 'DefaultEncounterType',
  radiologyImpressionConfig: 'RadiologyImpressionConfig',
  addressLevels: 'AddressHierarchyLevels',
  allTestsAndPanelsConcept: 'AllTestsAndPanelsConcept',
  identifierTypesConfig: 'IdentifierTypes',
  genderMap: 'Genders',
  relationshipTypeMap: 'RelationshipTypeMap',
  relationshipTypeConfig: 'RelationshipType',
  loginLocationToVisitTypeMapping: 'LoginLocationToVisitTypeMapping',
  loginLocationToEncounterTypeMapping: 'LoginLocationToEncounterTypeMapping',
}

export class ConfigurationService implements ConfigurationDomainService {
  /**
   * A name without a key and a key without a record both give undefined instead of failing. That
   * counts as fetched, so neither is looked up again.
   */
  private readonly fetched = new FetchedConfigurations(async name => {
    const key = referenceKeys[name]
    return key ? (await storeOf(this.services).getReferenceData(key))?.data : undefined
  })

  constructor(private readonly services: StoreChoice) {}

  getConfigurations = (names: readonly string[]) => this.fetched.getConfigurations(names)
}
