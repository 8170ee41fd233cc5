import type { Navigation } from '../common/page/routing/navigation'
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
}
