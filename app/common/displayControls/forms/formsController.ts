import type { Titled } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import { DateUtil } from '../../util/dates/dateUtil'
import { instantOf } from '../../util/dates/instantOf'
import { configValue, type Uses } from '../frame/services'
import { sameName } from '../observation/displayEntries'
import type { FilledForm, VisitFormService } from './visitFormService'

export interface FormsInputs {
  readonly patient: { readonly uuid: string }
  readonly section: Titled & {
    readonly formGroup?: readonly string[]
    readonly dashboardConfig?: { readonly maximumNoOfVisits?: number }
  }
  readonly isOnDashboard?: boolean
}

export class FormsController {
  /** The newest first; on the dashboard only the latest filling of each form. */
  readonly forms = new Load(() => this.fetch())

  constructor(
    private readonly services: Uses<'appService' | 'navigation' | 'offlineService'> & {
      readonly visitFormService: VisitFormService
    },
    readonly inputs: FormsInputs,
  ) {}

  /** A device finds no observation by its identifier; it shows a form only for correction. */
  get offersView(): boolean {
    return !this.services.offlineService.isOfflineApp()
  }

  get concepts() {
    const settings = this.inputs.section.formGroup
    const isShown = (name: string) => this.forms.value?.some(({ concept }) => sameName(concept.displayString, name))
    return { settings, unanswered: () => (settings ?? []).filter(name => !isShown(name)) }
  }

  dateOf({ obsDatetime }: FilledForm) {
    return (configValue(this.services, 'showFormsDate') ? DateUtil.formatDateWithoutTime : DateUtil.formatDateWithTime)(
      obsDatetime,
    )
  }

  get enrollment(): string | undefined {
    return (this.services.navigation.parameters.enrollment as string | null) ?? undefined
  }

  private async fetch(): Promise<FilledForm[]> {
    const { patient, section, isOnDashboard } = this.inputs
    const { data } = await this.services.visitFormService.formData(
      patient.uuid,
      section.dashboardConfig?.maximumNoOfVisits,
      section.formGroup,
      this.enrollment,
    )
    const all = data.results.toSorted((a, b) => instantOf(a.obsDatetime) - instantOf(b.obsDatetime)).reverse()
    return isOnDashboard
      ? all.filter(form => form === all.find(({ concept }) => concept.uuid === form.concept.uuid))
      : all
  }
}
