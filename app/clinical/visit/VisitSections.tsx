/*
 * Draws the sections of a visit's current tab, for the page and for paper alike. Each section's
 * type is looked up in visitSections, and the view found there gets the section's settings
 * together with the patient and the visit. A faulty section, or one of a type without a view,
 * becomes an UnknownSection. Each stands in an error boundary of its own, so that one failure does
 * not take the others with it.
 */
import { observer } from 'mobx-react-lite'
import { UnknownSection } from '../../common/displayControls/dashboard/UnknownSection'
import type { VisitHistoryEntry } from '../../common/domain/visits/visitHistory'
import { titleTranslate } from '../../common/i18n/titleTranslate'
import { ErrorBoundary } from '../../common/page/errorBoundary'
import { useTranslate } from '../../common/page/translation'
import { DateUtil } from '../../common/util/dates/dateUtil'
import type { PatientInputs } from '../start/patientInitialization'
import { PrintedTab } from '../tabs/PrintedTab'
import type { VisitSection } from '../tabs/visitTabConfig'
import { visitSections } from './sectionViews'

/** A visit as screen and paper show it. */
interface ShownVisit {
  readonly inputs: PatientInputs
  readonly visitUuid: string
  readonly visitHistoryEntry: VisitHistoryEntry | undefined
  readonly visitType: string | undefined
  readonly sections: readonly VisitSection[]
}

interface Parts {
  controller: ShownVisit
}

/**
 * An open visit has no stop date and shows one day, as in 05 Mar 24 (OPD); a closed one shows 01
 * Mar 24 - 03 Mar 24 (OPD).
 */
export function VisitDates({ controller }: Parts) {
  const { visitHistoryEntry, visitType } = controller
  const days = [visitHistoryEntry?.startDatetime, visitHistoryEntry?.stopDatetime].filter(Boolean)
  return (
    <h2 className="visit-dates">
      {days.map(day => DateUtil.formatDateWithoutTime(day)).join(' - ')}
      {visitType && ` (${visitType})`}
    </h2>
  )
}

export const VisitSections = observer(({ controller, isBeingPrinted }: Parts & { isBeingPrinted: boolean }) => {
  const translate = useTranslate()
  const { patientContext, visitSummary, visitConfig } = controller.inputs
  const shared = { patient: patientContext.patient, visitUuid: controller.visitUuid, visitSummary, isBeingPrinted }
  // Part of the keys below: from tab 0 to tab 1 the first key changes from "0 0" to "1 0", so
  // React builds the section anew instead of reusing the state of the old tab's.
  const tab = visitConfig.currentTab && visitConfig.tabs.indexOf(visitConfig.currentTab)
  return controller.sections.map((section, place) => {
    const { type = '', config } = section
    // Without hasOwn, a type such as toString would find what the table inherits from Object.
    const View = !section.isFaulty && Object.hasOwn(visitSections, type) ? visitSections[type] : undefined
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a tab's sections never change their places.
      <ErrorBoundary key={`${tab} ${place}`}>
        {View ? (
          <View {...shared} section={section} config={config} title={titleTranslate(translate, section)} />
        ) : (
          <UnknownSection section={section} />
        )}
      </ErrorBoundary>
    )
  })
})

export const visitTabPrint = (controller: ShownVisit) => {
  const printing = controller.inputs.visitConfig.getPrintConfigForCurrentTab()
  return (
    <PrintedTab printing={printing} patient={controller.inputs.patientContext.patient}>
      <VisitDates controller={controller} />
      <VisitSections controller={controller} isBeingPrinted />
    </PrintedTab>
  )
}
