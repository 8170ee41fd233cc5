import type { Catalogue } from '../domain/orders/conceptWeightBasedSorter'
import { type LabResults, labResults, type RawLabResults } from '../domain/results/labAccessions'
import type { Results } from '../records/common'
import type { ConfigurationDomainService, LabResultQuery } from './domainServices'

export const PATIENT_IS_MANDATORY = 'patient uuid is mandatory'

/**
 * Turns a patient's raw lab results into what is shown, in the order of the hospital's catalogue once that has arrived.
 */
export class LabResultsInOrder {
  /** Ends when the catalogue is there, or is known not to come. */
  readonly catalogueAskedFor: Promise<void>
  private catalogue: Catalogue | undefined

  constructor(configurationService: ConfigurationDomainService) {
    this.catalogueAskedFor = configurationService.getConfigurations(['allTestsAndPanelsConcept']).then(
      ({ allTestsAndPanelsConcept }) => {
        this.catalogue = (allTestsAndPanelsConcept as Results<Catalogue> | undefined)?.results?.[0]
      },
      // Results matter more than their order.
      () => undefined,
    )
  }

  of(raw: RawLabResults, query: LabResultQuery): LabResults {
    return labResults(raw, query, this.catalogue)
  }
}
