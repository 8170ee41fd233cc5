import { observer } from 'mobx-react-lite'
import type { PatientDisplayRecord } from '../domain/patient/patientMapper'
import { model } from '../page/model'
import { widget } from '../page/screen'
import { Icon } from '../ui/Icon'
import { IconButton } from '../ui/page'
import { type PatientFilterSources, patientFilters } from './patientFilters'

interface Inputs {
  patient: Pick<PatientDisplayRecord, 'name' | 'identifier' | 'gender' | 'age'>
  bedDetails?: object
  onImageClickHandler?: () => void
}

class PatientSummaryController {
  showPatientDetails = false

  constructor(
    private readonly services: PatientFilterSources,
    readonly inputs: Inputs,
  ) {
    model(this, { services: false, inputs: false })
  }

  /** What is known of number, gender and age: a patient who was registered on the device has no number yet. */
  get details(): string {
    const { identifier, gender, age } = this.inputs.patient
    const years = typeof age === 'number' && `${age} ${this.services.$zanvikTranslate.translate('Years')}`
    return [identifier, patientFilters(this.services).gender(gender), years].filter(Boolean).join(', ')
  }

  togglePatientDetails(): void {
    this.showPatientDetails = !this.showPatientDetails
  }

  onImageClick(): void {
    this.inputs.onImageClickHandler?.()
  }
}

/** Who the page is about, on one line. Her picture is a button where the host has something to do by it. */
export const PatientSummary = widget(
  PatientSummaryController,
  observer(({ controller }) => {
    const { patient, onImageClickHandler } = controller.inputs
    return (
      <span className="patient-summary">
        {onImageClickHandler ? (
          <IconButton icon="fa-user" label={patient.name} onClick={() => controller.onImageClick()} />
        ) : (
          <Icon name="fa-user" />
        )}{' '}
        <strong>
          <bdi>{patient.name}</bdi>
        </strong>{' '}
        ({controller.details})
      </span>
    )
  }),
)
