import { formatUrl } from '../../common/appFramework/formatUrl'
import { openAddress } from '../addresses'
import { Constants } from '../constants'
import type { LeavePrompt } from '../form/leavePrompt'
import type { RegistrationServices } from '../registrationServices'
import { VisitControl } from './visitControl'

export type SubmitSource = 'save' | 'enterVisitDetails' | 'configAction'

interface NextStep {
  readonly forwardUrl?: string
  readonly display?: string
  readonly shortcutKey?: string
}

interface Screen {
  readonly isNew: boolean
  readonly leavePrompt: LeavePrompt
  /** What follows the plain save. */
  afterSave(patientUuid: string): unknown
}

/** The buttons under the patient form. Each saves; which was pressed decides where the clerk goes then. */
export class PatientAction {
  readonly forwardActionKey: Exclude<SubmitSource, 'save'> | undefined
  readonly nextStep: NextStep
  private submitSource: SubmitSource = 'save'

  constructor(
    private readonly services: RegistrationServices,
    private readonly screen: Screen,
  ) {
    const { descriptor } = services.settings
    const [configured] = descriptor.getExtensions(Constants.nextStepConfigId, 'config')
    const hasVisitPage = ['config', 'forms'].some(
      type => descriptor.getExtensions(Constants.observationsConfigId, type).length > 0,
    )
    this.nextStep = configured?.extensionParams ?? {}
    if (configured) this.forwardActionKey = 'configAction'
    else if (hasVisitPage) this.forwardActionKey = 'enterVisitDetails'
  }

  setSubmitSource(source: SubmitSource): void {
    this.submitSource = source
  }

  async followUpAction(patientUuid: string): Promise<void> {
    const { messagingService, navigation } = this.services
    messagingService.clearAll()
    const steps = {
      save: () => this.screen.afterSave(patientUuid),
      enterVisitDetails: () => navigation.go('patient.visit', { patientUuid }, { replace: this.screen.isNew }),
      configAction: () => this.takeNextStep(patientUuid),
    }
    await steps[this.submitSource]()
  }

  /** Back then leads past the form, which would stand there empty as if nobody had been registered. */
  showRegistered(patientUuid: string): Promise<void> {
    return this.services.navigation.go('patient.edit', { patientUuid, isJustRegistered: true }, { replace: true })
  }

  /** A stored patient counts as being on a visit. A new one needs a visit first. */
  private async takeNextStep(patientUuid: string): Promise<void> {
    const { initialization, messagingService } = this.services
    if (this.screen.isNew) {
      const { visitLocation } = initialization
      if (!visitLocation) {
        await this.showRegistered(patientUuid)
        return messagingService.showMessage('error', 'NO_LOCATION_TAGGED_TO_VISIT_LOCATION')
      }
      await this.visitControl().createVisitOnly(patientUuid, visitLocation)
    }
    this.screen.leavePrompt.continueWithoutSaving()
    openAddress(this.services, formatUrl(this.nextStep.forwardUrl ?? '', { patientUuid }))
  }

  private visitControl(): VisitControl {
    const { $zanvikTranslate, sessionService, settings, visitService } = this.services
    const { descriptor, regEncounterConfiguration: config } = settings
    const usual =
      config.getDefaultVisitType(sessionService.getLoginLocationUuid()) ??
      descriptor.getConfigValue<string>('defaultVisitType')
    return new VisitControl(config.getVisitTypesAsArray(), usual, $zanvikTranslate, visitService)
  }
}
