import { LeavePrompt } from '../form/leavePrompt'
import { PatientCommonController } from '../form/patientCommonController'
import type { RegistrationServices } from '../registrationServices'
import { PatientAction } from './patientAction'
import { prefilledPatient, withoutHidden } from './prefill'
import { savePatient } from './savePatient'

export class CreatePatientController {
  readonly isNew = true
  readonly form: PatientCommonController
  readonly leavePrompt: LeavePrompt
  readonly actions: PatientAction

  constructor(private readonly services: RegistrationServices) {
    this.form = new PatientCommonController(services, prefilledPatient(services))
    this.leavePrompt = new LeavePrompt(services, () => this.hasUnsaved)
    this.actions = new PatientAction(services, this)
  }

  start() {
    const ends = [this.form.start(), this.leavePrompt.start()]
    return () => {
      for (const end of ends) end()
    }
  }

  get hasUnsaved(): boolean {
    return this.form.isEdited
  }

  /** Should the next screen fail to open, the form knows its patient, and another press registers nobody twice. */
  create(): Promise<void> {
    const { clock, patientService, singleSubmit } = this.services
    const { patient } = this.form
    const register = async () => {
      const saved = await savePatient(this.services, this.form, () => patientService.create(withoutHidden(this.form)))
      if (!saved) return
      const { uuid, person } = saved.patient
      Object.assign(patient, { uuid, name: person.names?.[0]?.display, registrationDate: clock.now() })
      this.form.takeAsSaved()
      await this.actions.followUpAction(uuid)
    }
    return singleSubmit.run(() => this.leavePrompt.followLinkAfter(register()))
  }

  afterSave(patientUuid: string): Promise<void> {
    this.services.messagingService.showMessage('info', 'REGISTRATION_LABEL_SAVED')
    return this.actions.showRegistered(patientUuid)
  }
}
