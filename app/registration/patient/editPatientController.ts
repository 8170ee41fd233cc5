import { Load } from '../../common/page/load/load'
import { model } from '../../common/page/model'
import type { PatientProfile } from '../../common/records/patient'
import { LeavePrompt } from '../form/leavePrompt'
import { PatientCommonController } from '../form/patientCommonController'
import type { RegistrationServices } from '../registrationServices'
import { editsOver } from './editsOver'
import { followGivenNumbers } from './givenNumbers'
import { PatientAction } from './patientAction'
import { withoutHidden } from './prefill'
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
  private isShown = false
  private endForm: (() => void) | undefined = undefined

  constructor(private readonly services: RegistrationServices) {
    const uuid = String(services.navigation.parameters.patientUuid)
    this.loading = new Load(() => services.spinner.forAjaxPromise(this.load(uuid)))
    this.leavePrompt = new LeavePrompt(services, () => this.hasUnsaved)
    this.actions = new PatientAction(services, this)
    model(this, { services: false })
  }

  start() {
    this.isShown = true
    const numbers = followGivenNumbers(
      this.services,
      () => this.form?.patient,
      change => this.form?.follow(change),
    )
    const ends = [this.leavePrompt.start(), numbers]
    void this.leavePrompt.followLinkAfter(this.loading.run())
    return () => {
      this.isShown = false
      for (const end of [...ends, this.endForm]) end?.()
    }
  }

  get hasUnsaved(): boolean {
    return this.form?.isEdited ?? false
  }

  update(): Promise<void> {
    const save = async () => {
      const { form } = this
      if (!form) return
      const saved = await savePatient(this.services, form, () => this.store(form))
      if (!saved) return
      this.show(saved)
      await this.actions.followUpAction(saved.patient.uuid)
    }
    return this.services.singleSubmit.run(() => this.leavePrompt.followLinkAfter(save()))
  }

  afterSave(): void {
    this.services.messagingService.showMessage('info', 'REGISTRATION_LABEL_SAVED')
  }

  private store(form: PatientCommonController) {
    const { openmrsPatientMapper, patientService } = this.services
    return patientService.update(String(form.patient.uuid), stored =>
      editsOver(openmrsPatientMapper.map(stored), withoutHidden(form), form.opened),
    )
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
    this.form = new PatientCommonController(
      this.services,
      this.services.openmrsPatientMapper.map(profile),
      this.form?.deathConcepts,
    )
    this.endForm = this.form.start()
  }
}
