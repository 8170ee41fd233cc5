import { PatientProfile } from '../../common/displayControls/patient/PatientProfile'
import { screen } from '../../common/page/screen'
import { ConfirmBoxes } from '../../common/uiHelper/leaving/confirmBox'
import type { ClinicalServices } from '../clinicalServices'
import type { PatientInputs } from '../start/patientInitialization'
import { ManagePrograms } from './ManagePrograms'

interface Settings {
  readonly patientInformation?: { readonly ageLimit?: number }
}

/** The page of a patient's programs. */
class ConsultationContextController {
  readonly patientInformation

  constructor(
    { appService }: Pick<ClinicalServices, 'appService'>,
    readonly inputs: Pick<PatientInputs, 'patientContext' | 'visitHistory'>,
  ) {
    this.patientInformation = {
      translationKey: 'PATIENT_INFORMATION_KEY',
      name: 'patientInformation',
      patientAttributes: [],
      ageLimit: appService.getAppDescriptor()?.getConfigValue<Settings>('program')?.patientInformation?.ageLimit,
      addressFields: ['address1', 'address2', 'cityVillage', 'countyDistrict'],
    }
  }
}

export const ConsultationContext = screen(ConsultationContextController, ({ controller }) => {
  const {
    patientContext: { patient },
    visitHistory,
  } = controller.inputs
  return (
    <main>
      <PatientProfile
        patientUuid={patient.uuid}
        visitUuid={visitHistory.activeVisit?.uuid}
        config={controller.patientInformation}
      />
      <ManagePrograms patient={patient} />
      <ConfirmBoxes />
    </main>
  )
})
