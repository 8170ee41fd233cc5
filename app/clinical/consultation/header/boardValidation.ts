import type { Consultation } from '../../../common/domain/consultation/consultation'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import type { ClinicalServices } from '../../clinicalServices'
import { treatmentObjection } from '../../treatment/saveTreatment'
import type { ConsultationHolder } from '../holder'

const FORM_ERRORS = 'CLINICAL_FORM_ERRORS_MESSAGE_KEY'

type Services = Pick<ClinicalServices, '$zanvikTranslate' | 'contextChangeHandler' | 'messagingService' | 'pageEvents'>

/** What stands between a consultation and its save, or another board. */
export class BoardValidation {
  private told: string | undefined

  constructor(
    private readonly services: Services,
    private readonly holder: ConsultationHolder,
  ) {}

  /** Tells of the first thing that is wrong, in the place of what it has told before, and leads the person there. */
  passes({ toSave = false } = {}): boolean {
    const { messagingService, pageEvents } = this.services
    const { current } = this.holder
    if (this.told) messagingService.withdraw('error', this.told)
    this.told = this.boardsObjection() ?? this.missingStopDate(current) ?? this.formErrors(current)
    // What is wrong on one medication tab must not keep the person from going there.
    if (toSave) this.told ??= treatmentObjection(current)
    if (!this.told) return true
    messagingService.refuse(this.told)
    pageEvents.emit('event:errorsOnForm')
    return false
  }

  private boardsObjection(): string | undefined {
    const { allow, errorMessage } = this.services.contextChangeHandler.execute()
    return allow ? undefined : errorMessage || FORM_ERRORS
  }

  private missingStopDate({ discontinuedDrugs }: Consultation): string | undefined {
    const line = discontinuedDrugs.find(({ dateStopped }) => !dateStopped)
    if (!line) return undefined
    const [start, now] = [line.effectiveStartDate, DateUtil.now()]
    return this.services.$zanvikTranslate.translate(
      start && start < now ? 'CLINICAL_STOP_DATE_MISSING_KEY' : 'CLINICAL_STOP_DATE_OF_FUTURE_ORDER_KEY',
      {
        drug: line.concept?.name || line.getDisplayName(),
        start: DateUtil.getDateWithoutTime(start),
        today: DateUtil.getDateWithoutTime(now),
      },
    )
  }

  /** What is wrong in a closed form could not be seen: it is opened. */
  private formErrors({ observationForms = [] }: Consultation): string | undefined {
    if (observationForms.some(({ component }) => component?.isUploading)) return 'FORM_STILL_UPLOADING_KEY'
    const wrong = observationForms.filter(({ component }) => component?.getValue().errors?.length)
    const shown = wrong.find(({ klass }) => klass === 'active') ?? wrong[0]
    for (const { component } of wrong) component?.showErrors()
    if (shown) shown.klass = 'active'
    return shown && FORM_ERRORS
  }
}
