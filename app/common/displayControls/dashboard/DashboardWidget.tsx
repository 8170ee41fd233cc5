import { type ComponentType, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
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

/** A table that is moved would show its first columns again, where the oldest values stand. */
function keepScrolled(section: HTMLElement): void {
  for (const each of section.querySelectorAll('*')) {
    const { scrollLeft } = each
    if (scrollLeft)
      queueMicrotask(() => {
        each.scrollLeft = scrollLeft
      })
  }
}

/** Takes in a section that has been drawn already, with all that is open or entered there. */
function Slot({ holder }: { holder: HTMLElement }) {
  const slot = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    slot.current?.append(holder)
    return () => keepScrolled(holder)
  }, [holder])
  return <div ref={slot} className="dashboard-slot" />
}

interface RowProps {
  group: readonly Section[]
  slotOf: (section: Section) => ReactNode
}

function Row({ group, slotOf }: RowProps) {
  const areas = group.map(slotOf)
  if (isFullPageSection(group[0])) return areas
  if (containsThreeFourthPageSection(group)) return <div className="dashboard-row">{areas}</div>
  return (
    <div className="dashboard-columns">
      <div>{areas.filter((_, index) => index % 2 === 0)}</div>
      <div>{areas.filter((_, index) => index % 2 === 1)}</div>
    </div>
  )
}

/**
 * Lays out the rows of a dashboard, and shows each section in an area of its own. A disease template that comes late pushes
 * others into another column or row: they move there as they are.
 */
export function DashboardWidget({ sectionGroups, ...shared }: DashboardProps) {
  const [holders] = useState<HTMLElement[]>([])
  const placeOf = (section: Section) => shared.dashboard.placeOf(section)
  const holderOf = (place: number) =>
    (holders[place] ??= Object.assign(document.createElement('div'), { className: 'dashboard-slot' }))
  const slotOf = (section: Section) => <Slot key={placeOf(section)} holder={holderOf(placeOf(section))} />
  const focused = document.activeElement
  useLayoutEffect(() => {
    // A field that moves loses the focus, and whoever types there would go on without being heard. Who has gone elsewhere
    // while a tab was drawn stays there.
    if (focused instanceof HTMLElement && document.activeElement === document.body)
      focused.focus({ preventScroll: true })
  })
  return (
    <>
      {sectionGroups.map(group => group[0] && <Row key={placeOf(group[0])} group={group} slotOf={slotOf} />)}
      {sectionGroups.flat().map(section => {
        const place = placeOf(section)
        return createPortal(<Area section={section} {...shared} />, holderOf(place), String(place))
      })}
    </>
  )
}
