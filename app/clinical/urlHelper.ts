import type { Extension } from '../common/appFramework/extension'
import { type QueryValue, withQuery } from '../common/page/http/http'
import type { Navigation } from '../common/page/routing/navigation'
import type { ClinicalParameters } from './clinicalParameters'
import { ClinicalConstants } from './constants'

/** The paths of the open patient's screens. A route is such a path behind the name of the configuration. */
export class UrlHelper {
  constructor(private readonly services: { readonly navigation: Pick<Navigation, 'parameters'> }) {}

  getPatientUrl(patientUuid = this.services.navigation.parameters.patientUuid): string {
    return `/patient/${encodeURIComponent(String(patientUuid))}/dashboard`
  }

  getConsultationUrl(): string {
    return `${this.getPatientUrl()}/consultation`
  }

  getVisitUrl(visitUuid: string): string {
    return `${this.getPatientUrl()}/visit/${encodeURIComponent(visitUuid)}`
  }

  routeOf(path: string): string {
    const name = this.services.navigation.parameters.configName || ClinicalConstants.defaultExtensionName
    return `/${encodeURIComponent(String(name))}${path}`
  }

  /** To a board, or without its `url` to the dashboard, in the encounter and the enrolment that are open. */
  boardRoute(
    { url, extensionParams }: Extension,
    parameters: Partial<ClinicalParameters> = this.services.navigation.parameters,
  ): string {
    const { dateCompleted, dateEnrolled, encounterUuid, enrollment, patientUuid, programUuid } = parameters
    const path = [this.getPatientUrl(patientUuid), url].filter(Boolean).join('/')
    const own = extensionParams as Readonly<Record<string, QueryValue>> | undefined
    const query = { encounterUuid, programUuid, enrollment, dateEnrolled, dateCompleted, ...own }
    return withQuery(this.routeOf(path), query)
  }
}
