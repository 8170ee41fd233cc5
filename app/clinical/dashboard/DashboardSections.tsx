import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { DashboardWidget } from '../../common/displayControls/dashboard/DashboardWidget'
import { titleTranslate } from '../../common/i18n/titleTranslate'
import { useServices } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Notice } from '../../common/ui/Notice'
import type { ClinicalServices } from '../clinicalServices'
import { PrintedTab } from '../tabs/PrintedTab'
import { dashboardSections } from './sectionViews'
import type { ShownDashboard } from './shownDashboard'

interface Parts {
  shown: ShownDashboard
  isDashboardPrinting?: boolean
}

const Missing = observer(({ shown, isDashboardPrinting }: Parts) => {
  const translate = useTranslate()
  if (shown.missing.length === 0) return null
  const titles = shown.missing.map(section => titleTranslate(translate, section) || section.templateName).join(', ')
  const isOnlineOnly = shown.templates.state === 'notOnDevice'
  const retry = <Button onClick={() => void shown.templates.run()}>{translate('TRY_AGAIN_KEY')}</Button>
  return (
    <Notice kind="wait" role="status" actions={!isDashboardPrinting && !isOnlineOnly && retry}>
      {translate(isOnlineOnly ? 'SECTIONS_NEED_ONLINE_CLIENT_KEY' : 'SECTIONS_MISSING_KEY', { titles })}
    </Notice>
  )
})

export const DashboardSections = observer(({ shown, isDashboardPrinting = false }: Parts) => {
  const { patientContext, visitHistory, visitSummary } = shown.inputs
  const { enrollment } = useServices<ClinicalServices>().navigation.parameters
  return (
    <>
      <Missing shown={shown} isDashboardPrinting={isDashboardPrinting} />
      <DashboardWidget
        views={dashboardSections}
        dashboard={shown.dashboard}
        sectionGroups={shown.sectionGroups}
        diseaseTemplates={shown.diseaseTemplates}
        patient={patientContext.patient}
        visitHistory={visitHistory}
        activeVisitUuid={visitHistory.activeVisit?.uuid}
        visitSummary={visitSummary}
        enrollment={enrollment as string | undefined}
        isDashboardPrinting={isDashboardPrinting}
      />
    </>
  )
})

/** Asks for the disease templates itself: the printer waits for what the sheet asks. */
function PrintedSections({ shown }: Parts) {
  const { spinner } = useServices<ClinicalServices>()
  useEffect(() => void spinner.unseen(shown.templates.run()), [shown, spinner])
  return <DashboardSections shown={shown} isDashboardPrinting />
}

export const dashboardPrint = (shown: ShownDashboard) => (
  <PrintedTab printing={shown.tab.printing} patient={shown.inputs.patientContext.patient}>
    <PrintedSections shown={shown} />
  </PrintedTab>
)
