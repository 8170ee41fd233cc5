import type { ConceptSetUiConfigService } from '../../../common/conceptSet/concepts/conceptSetUiConfigService'
import { getObservationsForView, type ObservationForView } from '../../../common/conceptSet/tree/observationsForView'
import { placeOnForm } from '../../../common/displayControls/observation/formHierarchy'
import type { Translation } from '../../../common/page/translation'
import type { ObservationRecord } from '../../../common/records/encounter'
import { groupBy } from '../../../common/util/groupBy'

export interface ObservationGroup {
  readonly conceptSetName: string
  readonly groupMembers: readonly ObservationForView[]
}

/** A name may hold dots: the form's version stands behind the last of them. */
const formNameOf = ({ formFieldPath }: ObservationRecord) =>
  (placeOnForm(formFieldPath)?.form ?? String(formFieldPath)).replace(/\.[^.]*$/, '')
const headingOf = ({ concept, label }: ObservationRecord) => String(concept.shortName || label || concept.name)

export class ObsGroupingHelper {
  constructor(
    private readonly conceptSetUiConfigService: Pick<ConceptSetUiConfigService, 'getConfig'>,
    private readonly translate?: Translation['translate'],
  ) {}

  /** One group for each template that has something to show, then one for each data-defined form. */
  groupObservations(observations: readonly ObservationRecord[]): ObservationGroup[] {
    const config = this.conceptSetUiConfigService.getConfig()
    const ofSets = observations.filter(({ formFieldPath }) => !formFieldPath)
    const ofForms = observations.filter(({ formFieldPath }) => formFieldPath)
    return [...ofSets.map(root => [headingOf(root), [root]] as const), ...groupBy(ofForms, formNameOf)]
      .map(([conceptSetName, own]) => ({
        conceptSetName,
        groupMembers: getObservationsForView(own, config, this.translate),
      }))
      .filter(({ groupMembers }) => groupMembers.length > 0)
  }
}
