/*
 * Fetches the latest observations of the named concepts, turns them into display entries sorted by
 * weight, and shows each with its day. The records found are kept beside the loaded entries, so
 * that the frame can also be told which of the names got no answer.
 */
import { observer } from 'mobx-react-lite'
import { Load } from '../../page/load/load'
import { widget } from '../../page/screen'
import type { ObservationRecord } from '../../records/encounter'
import { known } from '../../util/calls/notOnDevice'
import { ControlFrame } from '../frame/ControlFrame'
import type { Uses } from '../frame/services'
import { displayEntries, inScope, sameName } from './displayEntries'
import { ShowObservations } from './ShowObservation'

class LatestObsController {
  readonly observations = new Load(async () => {
    const { patientUuid, conceptNames } = this.inputs
    // Emptied before the request, so that a failed one does not leave names answered by the
    // records of an earlier load.
    this.found = []
    const { data } = await this.services.observationsService.fetch(patientUuid, conceptNames, 'latest')
    this.found = known(data)
    // Entries without a weight count as 0. The sort is stable, so equal weights keep the order
    // that displayEntries gave them.
    return displayEntries(inScope(this.found, 'latest'), {}).sort(
      (a, b) => Number(a.sortWeight ?? 0) - Number(b.sortWeight ?? 0),
    )
  })

  private found: readonly ObservationRecord[] = []

  constructor(
    private readonly services: Uses<'observationsService'>,
    readonly inputs: { readonly patientUuid: string; readonly conceptNames: readonly string[] },
  ) {}

  get concepts() {
    const { conceptNames } = this.inputs
    const isFound = (name: string) => this.found.some(({ concept }) => sameName(name, concept.name))
    // A function, so the names are compared with the records present when it is called, and not
    // with those of the moment the settings are read.
    return { settings: conceptNames, unanswered: () => conceptNames.filter(name => !isFound(name)) }
  }
}

/** The latest values of some concepts, each with its day: a baby's last weight may be one of months ago. */
export const LatestObs = widget(
  LatestObsController,
  observer(({ controller: { concepts, observations, inputs } }: { controller: LatestObsController }) => (
    <ControlFrame load={observations} concepts={concepts} empty="No observations made for this patient.">
      {entries => <ShowObservations entries={entries} patient={{ uuid: inputs.patientUuid }} showsDays />}
    </ControlFrame>
  )),
)
