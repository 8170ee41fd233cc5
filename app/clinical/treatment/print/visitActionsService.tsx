/*
 * Draws a visit's prescription and hands it to the printer. The display is fetched only when
 * something is printed, so the promise also covers that loading and rejects if the fetch or the
 * print fails.
 */
import type { PatientDisplayRecord } from '../../../common/domain/patient/patientMapper'
import { fetchedCode } from '../../../common/page/http/fetchedCode'
import type { Printer } from '../../../common/uiHelper/print/printer'
import type { DateValue } from '../../../common/util/dates/dateUtil'

export class VisitActionsService {
  constructor(private readonly services: { readonly printer: Pick<Printer, 'printFromScope'> }) {}

  async printPrescription(patient: PatientDisplayRecord, visitDate: DateValue, visitUuid: string): Promise<void> {
    const { Prescription } = await fetchedCode(import('../../../common/displayControls/treatment/Prescription'))
    await this.services.printer.printFromScope(<Prescription {...{ patient, visitDate, visitUuid }} />)
  }
}
