import { observer } from 'mobx-react-lite'
import type { MouseEvent } from 'react'
import { ShowIfPrivilege } from '../../../common/appFramework/extensionViews/showIfPrivilege'
import { PatientPhoto } from '../../../common/displayControls/patient/marks'
import { Loaded } from '../../../common/page/load/Loaded'
import { toElements } from '../../../common/page/markup/markupElements'
import { useServices, widget } from '../../../common/page/screen'
import { useTranslate } from '../../../common/page/translation'
import { Dialog } from '../../../common/ui/Dialog'
import { Icon } from '../../../common/ui/Icon'
import { Notice } from '../../../common/ui/Notice'
import { ZkImageObservationGalleryItems } from '../../../common/uiHelper/gallery/items'
import { ZkGallery } from '../../../common/uiHelper/gallery/ZkGallery'
import type { ClinicalServices } from '../../clinicalServices'
import './controlPanel.css'
import { ControlPanelController } from './controlPanelController'

interface Props {
  controller: ControlPanelController
}

const following = (controller: ControlPanelController) => (click: MouseEvent) => {
  if (!controller.changeContext()) click.preventDefault()
}

function Patient({ controller }: Props) {
  const { ageText, genderText, identifier, image, name } = controller.inputs.patientContext.patient
  return (
    <a className="who" href={controller.getDashboardLink()} onClick={following(controller)}>
      <PatientPhoto src={image} />
      <span>
        <strong>
          <bdi>{name}</bdi>
          {genderText && <> ({toElements(genderText)})</>}
        </strong>
        <span className="soft">{identifier}</span>
        <span className="soft">{toElements(ageText)}</span>
        <span className="soft">{controller.addressLine}</span>
      </span>
    </a>
  )
}

const Actions = observer(({ controller }: Props) => {
  const translate = useTranslate()
  const { consultationLink, documents, inputs } = controller
  return (
    <section>
      <h3>{translate('CLINICAL_PANEL_ACTIONS_KEY')}</h3>
      <Loaded load={documents} empty="CLINICAL_DOCUMENTS_NONE_KEY" notOnDevice="CLINICAL_DOCUMENTS_NOT_ON_DEVICE_KEY">
        {list => (
          <ZkGallery patient={inputs.patientContext.patient} accessImpression>
            <ZkImageObservationGalleryItems className="plain action" list={list}>
              <Icon name="fa-picture-o" className="fa-fw" />
              {translate('PATIENT_DOCUMENT_TRANSLATION_KEY')}
            </ZkImageObservationGalleryItems>
          </ZkGallery>
        )}
      </Loaded>
      {consultationLink && (
        <a className="action btn-consultation" href={consultationLink} onClick={following(controller)}>
          <Icon name="fa-stethoscope" className="fa-fw" />
          {translate('CLINICAL_PANEL_CONSULTATION_KEY')}
        </a>
      )}
    </section>
  )
})

function WaysOut({ controller }: Props) {
  const translate = useTranslate()
  return (
    <section>
      <h3>{translate('CLINICAL_PANEL_OTHER_ACTIONS_KEY')}</h3>
      <button type="button" className="plain action" onClick={() => void controller.goHome()}>
        <Icon name="fa-home" className="fa-fw" />
        {translate('ZANVIK_HOME_TRANSLATION_KEY')}
      </button>
      <button type="button" className="plain action" onClick={() => void controller.logOut()}>
        <Icon name="fa-sign-out" className="fa-fw" />
        {translate('LOGOUT_TRANSLATION_KEY')} ({controller.login})
      </button>
    </section>
  )
}

/** For which day, and for whom, entries are made. */
const Entries = observer(({ controller }: Props) => {
  const { constants } = useServices<ClinicalServices>()
  const translate = useTranslate()
  const { encounterProvider, entryDate } = controller
  const isEditing = controller.isInEditEncounterMode()
  return (
    <p className="soft">
      <ShowIfPrivilege privileges={constants.retrospectivePrivilege}>
        {translate(isEditing ? 'EDITITNG_DATA_FOR_ENCOUNTER_TRANSLATION_KEY' : 'ENTERING_DATA_FOR_TRANSLATION_KEY')}{' '}
        <strong>{entryDate}</strong>
      </ShowIfPrivilege>
      {encounterProvider && (
        <ShowIfPrivilege privileges={constants.grantProviderAccess}>
          {` - ${translate('ON_BEHALF_OF_TRANSLATION_KEY')} `}
          <strong>{encounterProvider}</strong>
        </ShowIfPrivilege>
      )}
    </p>
  )
})

export const PatientControlPanel = widget(
  ControlPanelController,
  observer(({ controller }: Props) => {
    const translate = useTranslate()
    return (
      <Dialog
        className="control-panel"
        closeLabel={translate('DIALOG_CLOSE_KEY')}
        closesOutside
        onClose={() => controller.close()}
      >
        <Patient controller={controller} />
        {controller.refusal && (
          <Notice kind="bad" role="alert">
            {translate(controller.refusal)}
          </Notice>
        )}
        <Actions controller={controller} />
        <WaysOut controller={controller} />
        <Entries controller={controller} />
      </Dialog>
    )
  }),
)
