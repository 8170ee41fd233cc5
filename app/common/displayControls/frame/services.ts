import type { RuntimeServices } from '../../appFramework/runtimeServices'
import type { ConceptDisplays } from '../../domain/obs/observationMapper'
import type { PageServices } from '../../page/services'
import type { DomainServices } from '../../strategies/domainServices'
import type { SharedServices } from '../../strategies/shared'
import type { UiHelperServices } from '../../uiHelper/uiHelperServices'
import type { DateValue } from '../../util/dates/dateUtil'

/** The named ones of the services that every page with display controls has. */
export type Uses<Names extends keyof AllServices> = Pick<AllServices, Names>
type AllServices = PageServices & RuntimeServices & UiHelperServices & DomainServices & SharedServices

export const configValue = <T>({ appService }: Uses<'appService'>, name: string): T | null =>
  appService.getAppDescriptor()?.getConfigValue<T>(name) ?? null

export const conceptDisplays = (services: Uses<'appService'>): ConceptDisplays =>
  configValue<ConceptDisplays>(services, 'conceptSetUI') ?? {}

/** The settings of a control on a dashboard or in its dialog. Markup that places one by itself names only the former. */
export const settingsOf = <T>({
  section: { dashboardConfig, expandedViewConfig },
  isOnDashboard,
}: {
  readonly section: { readonly dashboardConfig?: T; readonly expandedViewConfig?: T }
  readonly isOnDashboard?: boolean
}): T | undefined => (isOnDashboard ? undefined : expandedViewConfig) ?? dashboardConfig

/** The dates of the enrolment that the screen was opened for; null where the hospital doesn't limit what is shown. */
export function enrolmentDates(
  services: Uses<'appService' | 'navigation'>,
): { readonly startDate: DateValue; readonly endDate: DateValue } | null {
  if (!configValue<{ showDetailsWithinDateRange?: boolean }>(services, 'program')?.showDetailsWithinDateRange)
    return null
  const { dateEnrolled, dateCompleted } = services.navigation.parameters
  return { startDate: dateEnrolled as DateValue, endDate: dateCompleted as DateValue }
}
