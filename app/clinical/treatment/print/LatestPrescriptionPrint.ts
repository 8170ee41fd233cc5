/*
 * Starts a print when the screen opens and leaves only a message behind. The visit history
 * decides: with an active visit its start and uuid go to the print service, and without one an
 * error is shown instead.
 */
import { screen } from '../../../common/page/screen'
import type { ClinicalServices } from '../../clinicalServices'
import type { PatientInputs } from '../../start/patientInitialization'
import { PrintWindow } from '../../visit/PrintWindow'

/** Prints the prescription of the active visit as soon as its address is opened, by a link from anywhere. */
class LatestPrescriptionPrintController {
  constructor(
    private readonly services: Pick<ClinicalServices, 'messagingService' | 'offlineService' | 'visitActionsService'>,
    private readonly inputs: Pick<PatientInputs, 'patientContext' | 'visitHistory'>,
  ) {}

  start(): void {
    const { messagingService, offlineService, visitActionsService } = this.services
    const { activeVisit } = this.inputs.visitHistory
    const { patient } = this.inputs.patientContext
    if (activeVisit) {
      // The print is not waited for, so the message about closing the tab appears while the
      // prescription may still be loading.
      void visitActionsService.printPrescription(patient, activeVisit.startDatetime, activeVisit.uuid)
      messagingService.showMessage('info', 'MEDICATION_CLOSE_TAB_KEY')
    } else if (offlineService.isOfflineApp())
      messagingService.showMessage('error', 'MEDICATION_ACTIVE_VISIT_UNKNOWN_KEY')
    else messagingService.showMessage('error', 'MEDICATION_NO_ACTIVE_VISIT_KEY')
  }
}

export const LatestPrescriptionPrint = screen(LatestPrescriptionPrintController, PrintWindow)
