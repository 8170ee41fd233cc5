import type { ConceptWeightBasedSorter } from '../domain/orders/conceptWeightBasedSorter'
import { type LabResults, labResults, type RawLabResults } from '../domain/results/labAccessions'
import type { Results } from '../records/common'
import type { ConfigurationDomainService, LabResultQuery } from './domainServices'

type Catalogue = ConstructorParameters<typeof ConceptWeightBasedSorter>[0]

export const PATIENT_IS_MANDATORY = 'patient uuid is mandatory'

/** Turns a patient's raw lab results into what is shown, in the order of the hospital's catalogue. */
export class LabResultsInOrder {
  private readonly catalogue: Promise<Catalogue>

  constructor(configurationService: ConfigurationDomainService) {
    const found = configurationService.getConfigurations(['allTestsAndPanelsConcept'])
    // Without the catalogue results stand in the order in which they came.
    this.catalogue = found.then(
      ({ allTestsAndPanelsConcept }) => (allTestsAndPanelsConcept as Results<Catalogue> | undefined)?.results?.[0],
      () => undefined,
    )
  }

  async of(raw: RawLabResults, query: LabResultQuery): Promise<LabResults> {
    return labResults(raw, query, await this.catalogue)
  }
}
