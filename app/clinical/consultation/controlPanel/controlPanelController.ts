import { logOut } from '../../../common/auth/leaving/logOut'
import {
  type DocumentEncounter,
  type PatientDocument,
  PatientFileObservationsMapper,
} from '../../../common/domain/visits/patientDocuments'
import { Load } from '../../../common/page/load/load'
import { model } from '../../../common/page/model'
import { passingTime } from '../../../common/page/passingTime'
import { known } from '../../../common/util/calls/notOnDevice'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { isolated } from '../../../common/util/text/text'
import type { ClinicalServices } from '../../clinicalServices'
import type { ConsultationInputs } from '../header/consultationController'

const HOME = '../home/index.html'

export type PanelInputs = Pick<ConsultationInputs, 'consultationContext' | 'patientContext' | 'visitHistory'>

/** The panel at the side of dashboard and boards, while it is open: the patient, her documents, and the ways out. */
export class ControlPanelController {
  readonly documents = new Load(() => this.readDocuments())
  /** Why a link was not followed. */
  refusal: string | undefined = undefined

  constructor(
    private readonly services: ClinicalServices,
    readonly inputs: PanelInputs,
  ) {
    model(this, { services: false, inputs: false })
  }

  start(): void {
    void this.documents.run()
  }

  get addressLine(): string {
    const { cityVillage, countyDistrict } = this.inputs.patientContext.patient.address
    return [cityVillage, countyDistrict].flatMap(part => (part ? isolated(String(part)) : [])).join(' / ')
  }

  /** Only during a visit. */
  get consultationLink(): string | undefined {
    const { activeVisit } = this.inputs.visitHistory
    return activeVisit && `#${this.services.clinicalAppConfigService.getConsultationBoardLink()}`
  }

  /** Such as "nurse-OPD". */
  get login(): string {
    const user = this.services.session.currentUser
    return [user?.username, user?.currentLocation].filter(Boolean).join('-')
  }

  /** The moment of the encounter that is edited, or the day that entries are made for. */
  get entryDate(): string {
    const { encounterDateTime } = this.inputs.consultationContext.current
    if (this.isInEditEncounterMode()) return String(DateUtil.formatDateWithTime(encounterDateTime))
    return String(DateUtil.formatDateWithoutTime(encounterDateTime ?? passingTime()))
  }

  /** The name of the provider whom the user acts for. */
  get encounterProvider(): string | undefined {
    return this.services.clinicalController.actedFor()
  }

  /** In the enrolment that is open: without it the consultation would be made anew. */
  getDashboardLink(): string {
    const { clinicalController, urlHelper } = this.services
    return `#${urlHelper.boardRoute({}, { ...clinicalController.parameters, encounterUuid: undefined })}`
  }

  isInEditEncounterMode(): boolean {
    return Boolean(this.services.clinicalController.parameters.encounterUuid)
  }

  isCurrentVisit({ uuid }: { readonly uuid: string }): boolean {
    return this.services.clinicalController.parameters.visitUuid === uuid
  }

  /** Whether a link may be followed: not while the open board holds something invalid. */
  changeContext(): boolean {
    const { allow, errorMessage } = this.services.contextChangeHandler.execute()
    if (allow) this.close()
    else this.refusal = errorMessage || 'CLINICAL_FORM_ERRORS_MESSAGE_KEY'
    return allow
  }

  close(): void {
    this.services.clinicalController.collapseControlPanel()
  }

  async goHome(): Promise<void> {
    if (await this.mayLeave()) this.services.navigation.openPage(HOME)
  }

  async logOut(): Promise<void> {
    if (await this.mayLeave()) await logOut(this.services)
  }

  private mayLeave(): Promise<boolean> {
    this.close()
    return this.services.consultationGuard.mayLeave()
  }

  private async readDocuments(): Promise<PatientDocument[]> {
    const { configurations, encounterService } = this.services
    const type = configurations.encounterConfig().getPatientDocumentEncounterTypeUuid()
    // Without a type the server would answer all encounters.
    if (!type) return []
    const answer = await encounterService.getEncountersForEncounterType(this.inputs.patientContext.patient.uuid, type)
    return new PatientFileObservationsMapper().map(known(answer).data.results as readonly DocumentEncounter[])
  }
}
