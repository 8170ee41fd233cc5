/*
 * Turns the name of a configuration into one GET request and gives the data of its answer. The
 * table of requests is built from the constants at each fetch, and FetchedConfigurations calls
 * back here with a name when it needs one. What is added to the table can therefore be asked for
 * by its key, with no further method.
 */
import { isRecord, isSetting } from '../../page/http/answers'
import type { RequestOptions } from '../../page/http/http'
import type { Constants } from '../../util/constants/constants'
import { FetchedConfigurations } from '../configurations'
import type { ConfigurationDomainService } from '../domainServices'
import type { ServerServices } from './serverServices'

/**
 * The address stands among the options, so that one entry of the table serves as both arguments of
 * the GET.
 */
type Request = RequestOptions & { readonly url: string }

/** The request for each configuration, by its name. */
function requests(constants: Constants): Readonly<Record<string, Request | undefined>> {
  // The second argument is the representation, which says how much of the concept comes back: with
  // nameOnly, the parameters are v=custom:(uuid,name) and the concept's name.
  const concept = (name: string, v: string): Request => ({
    url: constants.conceptSearchByFullNameUrl,
    params: { v, name },
  })
  // An entry may spread this and then override parts of it. The default encounter type does so: it
  // is read as text and accepts a setting only, so its own accepts must come after the spread.
  const property = (name: string): Request => ({
    url: constants.globalPropertyUrl,
    params: { property: name },
    // A property may be answered as an object or as a bare setting, and both count as an answer.
    accepts: data => isRecord(data) || isSetting(data),
  })
  // In a custom representation the server sends the listed fields and no others. A reader that
  // needs one more field has to have it added here, for all entries that share the representation.
  const answers = 'custom:(uuid,name,answers)'
  const nameOnly = 'custom:(uuid,name)'
  const types = 'custom:(uuid,name,sortWeight,description,format,concept)'
  // Goes one level down: the members come with their names, but without members of their own.
  const members = 'custom:(uuid,name:(uuid,name),setMembers:(uuid,name:(uuid,name)))'
  return {
    encounterConfig: {
      url: constants.encounterConfigurationUrl,
      params: { callerContext: 'REGISTRATION_CONCEPTS' },
    },
    patientConfig: { url: constants.patientConfigurationUrl },
    patientAttributesConfig: { url: constants.personAttributeTypeUrl, params: { v: types } },
    dosageFrequencyConfig: concept(constants.dosageFrequencyConceptName, answers),
    dosageInstructionConfig: concept(constants.dosageInstructionConceptName, answers),
    stoppedOrderReasonConfig: concept(constants.stoppedOrderReasonConceptName, answers),
    consultationNoteConfig: concept(constants.consultationNoteConceptName, answers),
    radiologyObservationConfig: concept(constants.radiologyResultConceptName, nameOnly),
    labOrderNotesConfig: concept(constants.labOrderNotesConcept, nameOnly),
    defaultEncounterType: { ...property('zanvik.encounterType.default'), asText: true, accepts: isSetting },
    radiologyImpressionConfig: concept(constants.impressionConcept, nameOnly),
    addressLevels: {
      url: `${constants.openmrsUrl}/module/addresshierarchy/ajax/getOrderedAddressHierarchyLevels.form`,
    },
    allTestsAndPanelsConcept: concept(constants.allTestsAndPanelsConceptName, members),
    // The online client registers nobody: without them its search only names no kind.
    identifierTypesConfig: { url: constants.idgenConfigurationURL, expected: [400, 403, 404, 500] },
    genderMap: property('mrs.genders'),
    relationshipTypeMap: property('zanvik.relationshipTypeMap'),
    relationshipTypeConfig: {
      url: constants.relationshipTypesUrl,
      params: { v: 'custom:(aIsToB,bIsToA,uuid)' },
    },
    loginLocationToVisitTypeMapping: {
      url: constants.entityMappingUrl,
      params: { mappingType: 'loginlocation_visittype', s: 'byEntityAndMappingType' },
    },
  }
}

export class ConfigurationService implements ConfigurationDomainService {
  /**
   * The services are read when the callback runs, not when the field is set up, so it doesn't
   * matter that the constructor stores them separately.
   */
  private readonly fetched = new FetchedConfigurations(async name => {
    const { constants, http } = this.services
    const request = requests(constants)[name]
    // A name that isn't in the table gives undefined without any request.
    return request && (await http.get(request.url, request)).data
  })

  constructor(private readonly services: ServerServices) {}

  /**
   * An arrow function keeps its instance, so it can be handed on by itself.
   */
  getConfigurations = (names: readonly string[]) => this.fetched.getConfigurations(names)
}
