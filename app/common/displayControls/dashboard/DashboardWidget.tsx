import type { ComponentType } from 'react'
import type { DiseaseTemplate } from '../../domain/diseaseTemplates/diseaseTemplate'
import type { PatientDisplayRecord } from '../../domain/patient/patientMapper'
import type { VisitHistory } from '../../domain/visits/visitHistory'
import { ErrorBoundary } from '../../page/errorBoundary'
import type { VisitSummary } from '../../uiHelper/display/visitSummary'
import type { Dashboard, SectionGroups } from './dashboard'
import './dashboard.css'
import {
  containsThreeFourthPageSection,
  isFullPageSection,
  isOneFourthPageSection,
  isThreeFourthPageSection,
} from './packing'
import type { Section } from './section'
import { UnknownSection } from './UnknownSection'

/** What the view of a section is given. */
export interface SectionInputs {
  readonly section: Section
  readonly dashboard: Dashboard
  readonly patient: PatientDisplayRecord
  readonly diseaseTemplates: readonly DiseaseTemplate[]
  readonly visitHistory: VisitHistory
  readonly activeVisitUuid?: string
  /** Of the active visit. */
  readonly visitSummary?: VisitSummary
  readonly enrollment?: string
}

/** By the `viewName` of a section. */
export type SectionViews = Readonly<Record<string, ComponentType<SectionInputs>>>

interface DashboardProps extends Omit<SectionInputs, 'section'> {
  readonly sectionGroups: SectionGroups
  readonly views: SectionViews
  readonly isDashboardPrinting: boolean
}

type AreaProps = Omit<DashboardProps, 'sectionGroups'>

function widthOf(section: Section): string | undefined {
  if (isThreeFourthPageSection(section)) return 'three-quarters'
  return isOneFourthPageSection(section) ? 'quarter' : undefined
}

function Area({ views, isDashboardPrinting, ...inputs }: AreaProps & { section: Section }) {
  const { section } = inputs
  if (section.showOnlyInPrint && !isDashboardPrinting) return null
  const isKnown = !section.isFaulty && Object.hasOwn(views, section.viewName)
  const View = isKnown ? views[section.viewName] : undefined
  return (
    <div id={section.id || undefined} className="dashboard-section" data-width={widthOf(section)}>
      <ErrorBoundary>{View ? <View {...inputs} /> : <UnknownSection section={section} />}</ErrorBoundary>
    </div>
  )
}

function Row({ group, ...shared }: AreaProps & { group: readonly Section[] }) {
  const areas = group.map(section => <Area key={shared.dashboard.placeOf(section)} section={section} {...shared} />)
  if (isFullPageSection(group[0])) return areas
  if (containsThreeFourthPageSection(group)) return <div className="dashboard-row">{areas}</div>
  return (
    <div className="dashboard-columns">
      <div>{areas.filter((_, index) => index % 2 === 0)}</div>
      <div>{areas.filter((_, index) => index % 2 === 1)}</div>
    </div>
  )
}

/** Lays out the rows of a dashboard, and shows each section in an area of its own. */
export function DashboardWidget({ sectionGroups, ...shared }: DashboardProps) {
  return sectionGroups.map(
    group => group[0] && <Row key={shared.dashboard.placeOf(group[0])} group={group} {...shared} />,
  )
}
