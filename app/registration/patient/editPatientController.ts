import { Load } from '../../common/page/load/load'
import { model } from '../../common/page/model'
import type { PatientProfile, PatientRecord } from '../../common/records/patient'
import { LeavePrompt } from '../form/leavePrompt'
import { PatientCommonController } from '../form/patientCommonController'
import type { RegistrationServices } from '../registrationServices'
import { followGivenNumbers } from './givenNumbers'
import { PatientAction } from './patientAction'
import { savePatient } from './savePatient'

export class EditPatientController {
  readonly isNew = false
  readonly loading: Load<PatientProfile>
  readonly leavePrompt: LeavePrompt
  readonly actions: PatientAction
  /** Made anew on the record that each save answers. */
  form: PatientCommonController | undefined = undefined
  /** The patient's papers have been scanned. */
  isDigitized = false
  private openMRSPatient: PatientRecord | undefined = undefined
  private isShown = false
  private endForm: (() => void) | undefined = undefined

  constructor(private readonly services: RegistrationServices) {
    const uuid = String(services.navigation.parameters.patientUuid)
    this.loading = new Load(() => services.spinner.forAjaxPromise(this.load(uuid)))
    this.leavePrompt = new LeavePrompt(services)
    this.actions = new PatientAction(services, this)
    model(this, { services: false })
  }

  start() {
    this.isShown = true
    void this.loading.run()
    const ends = [this.leavePrompt.start(), followGivenNumbers(this.services, () => this.form?.patient)]
    return () => {
      this.isShown = false
      for (const end of [...ends, this.endForm]) end?.()
    }
  }

  update(): Promise<void> {
    const { patientService, singleSubmit } = this.services
    return singleSubmit.run(async () => {
      const { form, openMRSPatient } = this
      if (!form || !openMRSPatient) return
      const saved = await savePatient(this.services, form, () => patientService.update(form.patient, openMRSPatient))
      if (!saved) return
      this.show(saved)
      await this.actions.followUpAction(saved.patient.uuid)
    })
  }

  afterSave(): void {
    this.services.messagingService.showMessage('info', 'REGISTRATION_LABEL_SAVED')
  }

  private async load(uuid: string): Promise<PatientProfile> {
    const { encounterService, patientService } = this.services
    const [profile, { data }] = await Promise.all([patientService.get(uuid), encounterService.getDigitized(uuid)])
    this.isDigitized = data.results.some(encounter => (encounter as { obs?: readonly unknown[] }).obs?.length)
    this.show(profile)
    return profile
  }

  private show(profile: PatientProfile): void {
    if (!this.isShown) return
    this.endForm?.()
    this.openMRSPatient = profile.patient
    this.form = new PatientCommonController(this.services, this.services.openmrsPatientMapper.map(profile))
    this.endForm = this.form.start()
  }
}
