/*
 * Decides what the head of a visit's page offers and where its buttons lead. Both addresses come
 * from boardRoute, which carries the open encounter and enrolment along. Printing is left to
 * VisitController, which is reached through a page event.
 */
import type { Extension } from '../../common/appFramework/extension'
import type { ClinicalServices } from '../clinicalServices'
import type { PatientInputs } from '../start/patientInitialization'

/** The head of a visit's page. */
export class VisitHeaderController {
  private readonly firstBoard

  constructor(
    private readonly services: ClinicalServices,
    readonly inputs: PatientInputs,
  ) {
    this.firstBoard = services.clinicalAppConfigService.getAllConsultationBoards()[0]
  }

  get offersConsultation(): boolean {
    // Either occasion will do, but without a first board nothing is offered.
    const hasOccasion = this.inputs.visitHistory.activeVisit || this.services.clinicalController.retrospectiveClass()
    return Boolean(this.firstBoard && hasOccasion)
  }

  print(): void {
    this.services.pageEvents.emit('event:printVisitTab')
  }

  gotoPatientDashboard(): void {
    // The context change handler can refuse, and then the page stays.
    if (this.services.contextChangeHandler.execute().allow) this.services.navigation.follow(this.addressOf())
  }

  openConsultation({ inNewWindow = false } = {}): void {
    const { clinicalController, navigation } = this.services
    clinicalController.collapseControlPanel()
    navigation.follow(this.addressOf(this.firstBoard), { inNewWindow })
  }

  /** With the encounter and the enrolment of this page: without them the consultation would be made anew. */
  private addressOf(board: Extension = {}): string {
    // The empty default has no url, so the route ends at the dashboard; a board's url is appended
    // to it.
    return `#${this.services.urlHelper.boardRoute(board)}`
  }
}
