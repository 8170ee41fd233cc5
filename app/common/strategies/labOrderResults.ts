import type { Catalogue } from '../domain/orders/conceptWeightBasedSorter'
import { type LabResults, labResults, type RawLabResults } from '../domain/results/labAccessions'
import type { Results } from '../records/common'
import { pause } from '../util/calls/pause'
import type { ConfigurationDomainService, LabResultQuery } from './domainServices'

export const PATIENT_IS_MANDATORY = 'patient uuid is mandatory'

/** How long results wait for their order, in milliseconds. */
const PATIENCE = 5000

/** Turns a patient's raw lab results into what is shown, in the order of the hospital's catalogue. */
export class LabResultsInOrder {
  /** Ends when the catalogue is there, or is known not to come. */
  private readonly catalogueAskedFor: Promise<void>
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

  async of(raw: RawLabResults, query: LabResultQuery): Promise<LabResults> {
    await Promise.race([this.catalogueAskedFor, pause(PATIENCE)])
    return labResults(raw, query, this.catalogue)
  }
}
