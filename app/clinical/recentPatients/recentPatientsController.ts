import { observable } from 'mobx'
import type { ViewedPatient } from '../../common/auth/user'
import { Load } from '../../common/page/load/load'
import { model } from '../../common/page/model'
import { known } from '../../common/util/calls/notOnDevice'
import type { ClinicalServices } from '../clinicalServices'
import { ClinicalConstants } from '../constants'
import { type ListedPatient, Search } from '../patientList/search'
import { DASHBOARD, moveOn, NOTHING_OF_THE_LAST_PATIENT } from '../routing'
import { patientInitialization } from '../start/patientInitialization'
import type { ClinicalDashboardConfig } from '../tabs/clinicalDashboardConfig'

interface Inputs {
  readonly patient: { readonly uuid: string }
  readonly dashboardConfig: Pick<ClinicalDashboardConfig, 'getMaxRecentlyViewedPatients'>
}

const isAlike = (one: ViewedPatient, other: ViewedPatient) =>
  one.uuid !== other.uuid && one.name === other.name && one.identifier === other.identifier

/** The way to the patients whom the user has seen of late, and to those who are in the hospital now. */
export class RecentPatientsController {
  /** The one seen first comes last. */
  readonly recentlyViewedPatients: readonly ViewedPatient[]
  readonly search: Search
  activePatients: Load<unknown> | null = null
  showPatientsList = false
  /** The records of those whom name and number don't tell apart: until the next synchronisation new ones have no number. */
  readonly namesakes = observable.map<string, ListedPatient>({}, { deep: false })

  constructor(
    private readonly services: ClinicalServices,
    readonly inputs: Inputs,
  ) {
    const all = services.session.currentUser?.recentlyViewedPatients ?? []
    this.recentlyViewedPatients = all.slice(0, inputs.dashboardConfig.getMaxRecentlyViewedPatients())
    this.search = new Search(services.constants.patientImageUrlByPatientUuid)
    model(this, { services: false, inputs: false, search: false, namesakes: false })
  }

  /** Long before the list is opened, or its rows would move under the finger. */
  start(): void {
    void this.tellApart()
  }

  hasNext = () => this.neighbour(-1) !== undefined
  hasPrevious = () => this.neighbour(1) !== undefined
  next = () => this.open(this.neighbour(-1))
  previous = () => this.open(this.neighbour(1))

  togglePatientsList(): void {
    this.showPatientsList = !this.showPatientsList
    this.type('')
  }

  type(text: string): void {
    this.search.searchParameter = text
    this.search.filterPatientsByIdentifier()
  }

  async getActivePatients(): Promise<void> {
    if (this.search.patientsCount() > 0) return
    const { patientService, sessionService } = this.services
    const query = {
      q: ClinicalConstants.globalPropertyToFetchActivePatients,
      location_uuid: sessionService.getLoginLocationUuid(),
    }
    this.activePatients = new Load(async () => {
      const rows = known(await patientService.findPatients(query)).data as readonly ListedPatient[]
      this.search.updatePatientList(rows)
      this.search.filterPatientsByIdentifier()
      return rows
    })
    await this.activePatients.run()
  }

  /** The open patient's stays in the enrolment that is open, as the name in her panel does. */
  dashboardAddress(patientUuid: string): string {
    const { clinicalController, urlHelper } = this.services
    const open = patientUuid === this.inputs.patient.uuid ? clinicalController.parameters : { patientUuid }
    return `#${urlHelper.boardRoute({}, { ...open, encounterUuid: undefined })}`
  }

  /** The list serves without them, too. */
  private async tellApart(): Promise<void> {
    const all = this.recentlyViewedPatients
    const namesakes = all.filter(one => all.some(other => isAlike(one, other)))
    const read = async ({ uuid }: ViewedPatient) => {
      const { patient } = await patientInitialization(this.services, uuid)
      this.namesakes.set(uuid, { ...patient, addressFieldValue: patient.address })
    }
    await Promise.allSettled(namesakes.map(read))
  }

  private neighbour(step: number): ViewedPatient | undefined {
    const position = this.recentlyViewedPatients.findIndex(({ uuid }) => uuid === this.inputs.patient.uuid)
    return position < 0 ? undefined : this.recentlyViewedPatients[position + step]
  }

  private open(patient: ViewedPatient | undefined): void {
    if (!patient) return
    moveOn(this.services.navigation, DASHBOARD, { ...NOTHING_OF_THE_LAST_PATIENT, patientUuid: patient.uuid })
  }
}
