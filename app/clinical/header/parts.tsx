/** What the heads of several screens have. */

import { observer } from 'mobx-react-lite'
import type { ComponentProps } from 'react'
import { NetworkBanner } from '../../common/appFramework/network/networkBanner'
import { useServices } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Notice } from '../../common/ui/Notice'
import { IconButton } from '../../common/ui/page'
import { singlePress } from '../../common/ui/singlePress'
import { AppUpdateButton } from '../../common/uiHelper/appUpdate'
import { HeadSync } from '../../common/uiHelper/HeadSync'
import { DateUtil } from '../../common/util/dates/dateUtil'
import type { ClinicalServices } from '../clinicalServices'

/** The buttons for a newer version and for synchronising. The online client has neither. */
export const SyncButtons = observer(() => {
  const { offlineService } = useServices<ClinicalServices>()
  const translate = useTranslate()
  if (!offlineService.isOfflineApp()) return null
  return (
    <>
      <AppUpdateButton />
      <HeadSync>{translate('HEADER_LABEL_SYNC_KEY')}</HeadSync>
    </>
  )
})

/** Below the head of every screen: what holds for all that is done there. */
export const PageNotices = observer(() => {
  const { clinicalController, session } = useServices<ClinicalServices>()
  const translate = useTranslate()
  const day = DateUtil.formatDateWithoutTime(session.retrospectiveDate)
  const name = clinicalController.actedFor()
  return (
    <div className={`page-notices ${clinicalController.getLocaleCSS()}`}>
      {day && <Notice kind="wait">{translate('RETROSPECTIVE_NOTICE_KEY', { day })}</Notice>}
      {name && <Notice kind="wait">{translate('ON_BEHALF_NOTICE_KEY', { name })}</Notice>}
      <NetworkBanner />
    </div>
  )
})

export function PrintButton(attributes: ComponentProps<'button'>) {
  const translate = useTranslate()
  return (
    <Button kind="quiet" icon="fa-print" accessKey={translate('CLINICAL_PRINT_ACCESS_KEY')} {...attributes}>
      {translate('CLINICAL_PRINT_TRANSLATION_KEY')}
    </Button>
  )
}

interface ConsultationButtonsProps {
  accessKey?: string
  onOpen: () => void
  /** Opens it in a new window. */
  onOpenBeside?: () => void
}

export function ConsultationButtons({ accessKey, onOpen, onOpenBeside }: ConsultationButtonsProps) {
  const translate = useTranslate()
  return (
    <>
      <Button kind="main" accessKey={accessKey} onClick={onOpen}>
        {translate('CONSULTATION_TAB_KEY')}
      </Button>
      {onOpenBeside && (
        <IconButton
          icon="fa-external-link"
          label={translate('OPEN_IN_NEW_WINDOW_KEY')}
          onClick={singlePress(onOpenBeside)}
        />
      )}
    </>
  )
}

export const ControlPanelToggle = observer(() => {
  const { clinicalController } = useServices<ClinicalServices>()
  return (
    <IconButton
      icon="fa-bars"
      label={useTranslate()('CONTROL_PANEL_TOGGLE_KEY')}
      aria-expanded={clinicalController.showControlPanel}
      onClick={singlePress(() => clinicalController.toggleControlPanel())}
    />
  )
})
