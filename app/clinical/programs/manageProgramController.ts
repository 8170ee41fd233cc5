import { activeStateOf, contentOf, type Enrolment } from '../../common/domain/programs/enrolment'
import type { AttributeTypeRecord } from '../../common/domain/registration/attributeTypeMapper'
import { HttpFailure } from '../../common/page/http/http'
import { Load } from '../../common/page/load/load'
import { model } from '../../common/page/model'
import { passingTime } from '../../common/page/passingTime'
import { stayUntilSaved } from '../../common/page/routing/stayUntilSaved'
import type { PatientStateRecord, ProgramRecord } from '../../common/records/program'
import { mayGiveUp } from '../../common/uiHelper/leaving/formQuestions'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { instantOf } from '../../common/util/dates/instantOf'
import type { ClinicalServices } from '../clinicalServices'
import { DASHBOARD } from '../routing'
import { EnrolmentForm } from './enrolmentForm'
import { EnrolmentDraft, EnrolmentRow } from './enrolmentRow'

type Services = Pick<
  ClinicalServices,
  | '$zanvikTranslate'
  | 'appService'
  | 'confirmBox'
  | 'messagingService'
  | 'navigation'
  | 'programService'
  | 'retrospectiveEntryService'
  | 'router'
  | 'singleSubmit'
  | 'spinner'
>

interface Rows {
  readonly activePrograms: readonly EnrolmentRow[]
  readonly endedPrograms: readonly EnrolmentRow[]
}

interface Refused {
  readonly error?: { readonly fieldErrors?: { readonly states?: readonly { readonly message?: string }[] } }
}

/** Enrols a patient in programs, and changes, ends and deletes the enrolments. */
export class ManageProgramController {
  readonly allPrograms: Load<ProgramRecord[]>
  readonly attributeTypes: Load<AttributeTypeRecord[]>
  readonly enrolments: Load<Rows>
  readonly savesAtServer = true
  form = new EnrolmentForm()
  isFormOpen = false
  /** They hold what is being typed until their successors are there, however often those are asked for. */
  private outdated: Rows | undefined = undefined
  /** The enrolment that the person has changed without saving what is typed in its row. */
  private changedBesideEntries: string | undefined = undefined
  /** The outdated rows keep their place on the screen meanwhile, but not after a failure. */
  isReloading = false

  constructor(
    private readonly services: Services,
    readonly inputs: { readonly patient: { readonly uuid: string } },
  ) {
    const { programService } = services
    this.allPrograms = new Load(() => programService.getAllPrograms())
    this.attributeTypes = new Load(() => programService.getProgramAttributeTypes())
    this.enrolments = new Load(async () => {
      const { activePrograms, endedPrograms } = await programService.getPatientPrograms(inputs.patient.uuid)
      const rows = { activePrograms: this.rowsOf(activePrograms), endedPrograms: this.rowsOf(endedPrograms) }
      this.changedBesideEntries = undefined
      return rows
    })
    model(this, { services: false, inputs: false })
  }

  start(): void {
    void this.load()
  }

  /** The last day on which an enrolment may begin. */
  get today(): string {
    return DateUtil.getDateWithoutTime(passingTime())
  }

  get hasUnsaved(): boolean {
    return this.form.hasEntries || this.allRows.some(row => row.hasEntries)
  }

  mayClose(): boolean {
    return mayGiveUp(this.services, this)
  }

  /** Asks for what has not been answered. */
  async load(): Promise<void> {
    await Promise.all(this.unanswered.map(load => load.run()))
  }

  /** Why not all is shown. A failure says more than a request that is still under way. */
  get missing() {
    const states = this.unanswered.map(({ state }) => state as 'loading' | 'failed' | 'needsServer')
    return states.find(state => state !== 'loading') ?? states[0]
  }

  get rows(): Rows | undefined {
    return this.attributeTypes.value && (this.enrolments.value ?? (this.isReloading ? this.outdated : undefined))
  }

  /** Only with every answer: on empty lists the tests for a second enrolment and for required attributes would pass. */
  get offersEnrolment(): boolean {
    return Boolean(this.rows && this.allPrograms.value)
  }

  get programAttributeTypes(): readonly AttributeTypeRecord[] {
    return this.attributeTypes.value ?? []
  }

  async enrollPatient(): Promise<void> {
    const {
      programSelected: program,
      programEnrollmentDate,
      workflowStateSelected,
      patientProgramAttributes,
    } = this.form
    if (!program) return this.refuse('PROGRAM_MANAGEMENT_SELECT_PROGRAM_MESSAGE_KEY')
    if (this.rows?.activePrograms.some(({ enrolment }) => enrolment.program.uuid === program.uuid))
      return this.refuse('PROGRAM_MANAGEMENT_ALREADY_ENROLLED_PROGRAM_MESSAGE_KEY')
    const forgetEntries = () => {
      this.form = new EnrolmentForm()
    }
    await this.write(
      programService =>
        programService.enrollPatientToAProgram(
          this.inputs.patient.uuid,
          program.uuid,
          programEnrollmentDate,
          workflowStateSelected?.uuid,
          patientProgramAttributes,
          this.programAttributeTypes,
        ),
      forgetEntries,
    )
  }

  async updatePatientProgram(draft: EnrolmentDraft): Promise<void> {
    const backDated = this.services.retrospectiveEntryService.getRetrospectiveDate()
    const activeStart = activeStateOf(draft.enrolment)?.startDate
    const tooEarly = (key: string) =>
      this.refuse(`${this.services.$zanvikTranslate.translate(key)} (${DateUtil.formatDateWithoutTime(activeStart)})`)
    if (backDated && instantOf(backDated) < instantOf(activeStart)) {
      if (draft.newState) return tooEarly('PROGRAM_MANAGEMENT_STATE_CANT_START_BEFORE_KEY')
      if (draft.outcomeData) return tooEarly('PROGRAM_MANAGEMENT_PROGRAM_CANT_END_BEFORE_KEY')
    }
    const dateCompleted = draft.outcomeData && backDated
    await this.write(
      programService =>
        programService.updatePatientProgram(draft.toRecord(backDated), this.programAttributeTypes, dateCompleted),
      () => this.allRows.find(row => row.draft === draft)?.settle(),
    )
  }

  removePatientState({ uuid }: Enrolment, state: PatientStateRecord): Promise<void> {
    return this.write(
      programService => programService.deletePatientState(uuid, state.uuid),
      () => {
        this.changedBesideEntries = uuid
      },
    )
  }

  confirmDeletion(row: EnrolmentRow): void {
    const { $zanvikTranslate, confirmBox } = this.services
    const types = this.programAttributeTypes
    const scope = {
      message: $zanvikTranslate.translate('PROGRAM_DELETE_QUESTION_KEY', { program: row.enrolment.display }),
      cancel: (close: () => void) => {
        row.cancelDelete()
        close()
      },
      delete: async (close: () => void) => {
        // As it was read, whatever has been typed into its editor.
        const voided = {
          ...new EnrolmentDraft(row.enrolment, types).toRecord(),
          voided: true,
          voidReason: row.voidReason,
        }
        // First, or "cancel" could be pressed for a request that is on its way.
        close()
        await this.write(
          programService => programService.updatePatientProgram(voided, types),
          () => row.settle(),
        )
      },
    }
    confirmBox({ scope, actions: ['cancel', 'delete'] })
  }

  /** The patient's dashboard, for this enrolment alone. */
  openDashboard({ uuid, program, dateEnrolled, dateCompleted }: Enrolment): Promise<void> {
    return this.services.navigation.go(DASHBOARD, {
      patientUuid: this.inputs.patient.uuid,
      encounterUuid: undefined,
      programUuid: program.uuid,
      enrollment: uuid,
      conceptSetGroupName: 'observations',
      dateEnrolled: DateUtil.parseLongDateToServerFormat(dateEnrolled),
      dateCompleted: DateUtil.parseLongDateToServerFormat(dateCompleted),
    })
  }

  private get unanswered() {
    return [this.allPrograms, this.attributeTypes, this.enrolments].filter(({ value }) => value === undefined)
  }

  private refuse(text: string): void {
    this.services.messagingService.refuse(text)
  }

  private get allRows(): readonly EnrolmentRow[] {
    const { activePrograms = [], endedPrograms = [] } = this.enrolments.value ?? this.outdated ?? {}
    return [...activePrograms, ...endedPrograms]
  }

  /** A row whose enrolment is as before, or was changed beside its entries, keeps what is being typed there. */
  private rowsOf(enrolments: readonly Enrolment[]): EnrolmentRow[] {
    const before = new Map(this.allRows.map(row => [contentOf(row.enrolment), row]))
    const changed = this.allRows.find(({ enrolment }) => enrolment.uuid === this.changedBesideEntries)
    const successorOf = (enrolment: Enrolment) => {
      const row = new EnrolmentRow(enrolment)
      return changed?.enrolment.uuid === enrolment.uuid ? row.goOnFrom(changed, this.programAttributeTypes) : row
    }
    return enrolments.map(enrolment => before.get(contentOf(enrolment)) ?? successorOf(enrolment))
  }

  /** A refusal leaves all as it was typed, and a save what was typed elsewhere. */
  private async write(
    request: (programService: Services['programService']) => Promise<unknown>,
    forgetEntries?: () => void,
  ): Promise<void> {
    const { messagingService, programService, router, singleSubmit, spinner } = this.services
    const save = async () => {
      messagingService.hideMessages('error')
      if (await spinner.forPromise(this.hasMissedChange())) {
        void this.reload()
        return this.refuse('PROGRAM_CHANGED_MEANWHILE_KEY')
      }
      await spinner.forPromise(request(programService))
      messagingService.showMessage('info', 'CLINICAL_SAVE_SUCCESS_MESSAGE_KEY')
      forgetEntries?.()
      void this.reload()
    }
    try {
      await singleSubmit.run(() => stayUntilSaved(router, save))
    } catch (failure) {
      if (!(failure instanceof HttpFailure)) throw failure
      this.refuse(
        (failure.data as Refused | undefined)?.error?.fieldErrors?.states?.[0]?.message || 'PROGRAM_SAVE_FAILED_KEY',
      )
    }
  }

  /**
   * A save carries the whole enrolment: it would take back what a colleague has changed since, and let go on what she has
   * ended. Nor does the server mind a second enrolment, be it hers or that of an earlier try whose answer was lost.
   */
  private async hasMissedChange(): Promise<boolean> {
    const { activePrograms, endedPrograms } = await this.services.programService.getPatientPrograms(
      this.inputs.patient.uuid,
    )
    const textOf = (enrolments: readonly Enrolment[]) => enrolments.map(contentOf).sort().join()
    return textOf([...activePrograms, ...endedPrograms]) !== textOf(this.allRows.map(row => row.enrolment))
  }

  private async reload(): Promise<void> {
    this.outdated = this.enrolments.value
    this.isReloading = true
    try {
      await this.enrolments.run()
    } finally {
      this.isReloading = false
    }
  }
}
