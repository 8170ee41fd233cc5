/*
 * Shows a patient's documents of one encounter type as a list of kinds, each with a gallery to
 * open. The controller turns the name of the encounter type into its uuid, asks the server for the
 * patient's encounters of that type, and has two mappers make records and then groups out of the
 * answer. `ControlFrame` draws what the `groups` load yields, and `Kind` draws one line for each
 * group, asking the controller whether the group gets the mark of an open visit.
 */
import { observer } from 'mobx-react-lite'
import { type DocumentGroup, PatientFileObservationsMapper, RecordsMapper } from '../../domain/visits/patientDocuments'
import type { Titled } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import type { ImageRecord } from '../../uiHelper/gallery/galleryController'
import { ZkImageObservationGalleryItems } from '../../uiHelper/gallery/items'
import { ZkGallery } from '../../uiHelper/gallery/ZkGallery'
import { known } from '../../util/calls/notOnDevice'
import { placeOf } from '../../util/settingPlaces'
import { ControlFrame } from '../frame/ControlFrame'
import { Line } from '../frame/Line'
import { Sign } from '../frame/marks'
import { usePrinting } from '../frame/printing'
import type { Uses } from '../frame/services'
import { useTitle } from '../frame/titles'

interface Inputs {
  readonly patient: { readonly uuid: string }
  readonly config?: Titled & { readonly visitUuids?: readonly string[] }
  readonly encounterType: string
}

class DocumentsController {
  readonly groups = new Load(() => this.fetch())

  constructor(
    private readonly services: Uses<'configFaults' | 'configurations' | 'encounterService'>,
    readonly inputs: Inputs,
  ) {}

  /** On a visit's own page the mark would say nothing. */
  isOfOpenVisit({ records }: DocumentGroup): boolean {
    // With exactly one configured visit the first test fails and nothing is marked. With none or
    // several, a single record that has a visit without a stop date is enough; a record that
    // belongs to no visit doesn't count.
    return (
      this.inputs.config?.visitUuids?.length !== 1 &&
      records.some(({ visitUuid, visitStopDate }) => visitUuid && !visitStopDate)
    )
  }

  private async fetch(): Promise<DocumentGroup[]> {
    const { configFaults, configurations, encounterService } = this.services
    const { patient, config, encounterType } = this.inputs
    const typeUuid = configurations.encounterConfig().getEncounterTypeUuid(encounterType)
    // Asked without a type, the server answers encounters of every kind, and none of those is such a document.
    if (!typeUuid)
      return configFaults.refuse(
        `There is no encounter type "${encounterType}"`,
        placeOf(config) ?? 'the configuration',
      )
    const { data } = known(await encounterService.getEncountersForEncounterType(patient.uuid, typeUuid))
    const records = new PatientFileObservationsMapper().map(data.results)
    // Without configured visits the optional call yields undefined, and `?? true` keeps every
    // record. An empty list is different: `includes` then answers false each time, and no record
    // passes.
    return new RecordsMapper().map(
      records.filter(({ visitUuid = '' }) => config?.visitUuids?.includes(visitUuid) ?? true),
    )
  }
}

function Kind({ group, controller }: { group: DocumentGroup; controller: DocumentsController }) {
  const translate = useTranslate()
  const { conceptName, records } = group
  // On paper there is nothing to click, so the bare name takes the place of the gallery.
  // `usePrinting` is a hook, and as the condition itself it runs on every render, as hooks must.
  // The count shows from two records on: three give "(3)", one gives the name alone.
  return (
    <Line cells={1}>
      <td>
        {usePrinting() ? (
          conceptName
        ) : (
          <ZkGallery patient={controller.inputs.patient} accessImpression>
            <ZkImageObservationGalleryItems className="link" list={records as readonly ImageRecord[]}>
              {conceptName}
            </ZkImageObservationGalleryItems>
          </ZkGallery>
        )}{' '}
        {controller.isOfOpenVisit(group) && <Sign label={translate('DOCUMENT_OF_OPEN_VISIT_KEY')}>★</Sign>}{' '}
        {records.length > 1 && <span className="soft">({records.length})</span>}
      </td>
    </Line>
  )
}

/** A patient's documents or X-rays by their kind, each kind opening a gallery. */
export const ZkDocuments = widget(
  DocumentsController,
  observer(({ controller }: { controller: DocumentsController }) => (
    <ControlFrame title={useTitle(controller.inputs.config)} load={controller.groups} empty="NO_DOCUMENTS_MESSAGE">
      {groups => (
        <table className="lines">
          {groups.map(group => (
            <Kind key={group.conceptName} group={group} controller={controller} />
          ))}
        </table>
      )}
    </ControlFrame>
  )),
)
