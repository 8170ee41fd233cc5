import type { SectionViews } from '../../common/displayControls/dashboard/DashboardWidget'

/**
 * What each type of section shows, on the screen and in print. A section with `isObservation` has the view
 * "observationSection", whatever its type.
 */
export const dashboardSections: SectionViews = {}
