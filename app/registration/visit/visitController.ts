import { reaction } from 'mobx'
import { formatUrl } from '../../common/appFramework/formatUrl'
import { holdsPrivilege } from '../../common/auth/privileges'
import type { LoadedEncounter } from '../../common/domain/consultation/consultation'
import type { PatientForm } from '../../common/domain/registration/patient'
import { Load } from '../../common/page/load/load'
import { model } from '../../common/page/model'
import { passingTime } from '../../common/page/passingTime'
import { stayUntilSaved } from '../../common/page/routing/stayUntilSaved'
import type { FormRecord } from '../../common/records/metadata'
import { EncounterRecord } from '../../common/strategies/recording/encounterRecord'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { openAddress } from '../addresses'
import { Constants } from '../constants'
import { LeavePrompt } from '../form/leavePrompt'
import { followGivenNumbers } from '../patient/givenNumbers'
import type { RegistrationServices } from '../registrationServices'
import { overRecorded } from './recordedSince'
import { VisitSheet } from './visitSheet'

const ACTIVE_VISITS = { includeInactive: false, v: 'custom:(uuid,location:(uuid))' }

/** Records what is measured and asked at the desk, in the patient's active encounter. */
export class VisitController {
  readonly loading: Load<PatientForm>
  readonly leavePrompt: LeavePrompt
  sheet: VisitSheet | undefined = undefined
  hasUnsaved = false
  /** The patient's visit at the visit location, for a user who may close it. */
  private visitToClose: string | undefined = undefined
  private storedForms: readonly FormRecord[] = []
  private readonly patientUuid: string
  private record: EncounterRecord | undefined
  private stopWatching = () => {}

  constructor(private readonly services: RegistrationServices) {
    this.patientUuid = String(services.navigation.parameters.patientUuid)
    this.leavePrompt = new LeavePrompt(services, () => this.hasUnsaved)
    this.loading = new Load(() => services.spinner.forAjaxPromise(this.load()))
    model(this, { services: false })
  }

  start() {
    this.services.retrospectiveEntryService.initializeRetrospectiveEntry()
    const ends = [
      this.leavePrompt.start(),
      followGivenNumbers(this.services, () => this.patient),
      // What is entered today must not take the place of yesterday's values.
      reaction(
        () => this.isOfEarlierDay && !this.hasUnsaved,
        isOver => isOver && void this.loading.run(),
      ),
    ]
    void this.leavePrompt.followLinkAfter(this.loading.run())
    return () => {
      for (const end of ends) end()
      this.stopWatching()
    }
  }

  get patient(): PatientForm | undefined {
    return this.loading.value
  }

  /** The past day for which the user records in consultations, but not here. */
  get dayElsewhere(): string | null {
    return DateUtil.formatDateWithoutTime(this.services.retrospectiveEntryService.getRetrospectiveDate())
  }

  get canCloseVisit(): boolean {
    return this.visitToClose !== undefined
  }

  private get isOfEarlierDay(): boolean {
    const { encounterDateTime } = this.sheet?.encounter ?? {}
    return Boolean(encounterDateTime) && !DateUtil.isSameDate(encounterDateTime, passingTime())
  }

  submit(): Promise<void> {
    const { messagingService, pageEvents, singleSubmit, spinner } = this.services
    const save = async () => {
      const { patient, sheet } = this
      if (!patient || !sheet) return
      messagingService.clearAll()
      const objection = sheet.objection()
      if (!objection) return spinner.forAjaxPromise(this.save(patient, sheet))
      messagingService.showMessage('error', objection)
      pageEvents.emit('event:errorsOnForm')
    }
    return singleSubmit.run(() => this.leavePrompt.followLinkAfter(save()))
  }

  back(): Promise<void> {
    return this.services.navigation.go('patient.edit', { patientUuid: this.patientUuid })
  }

  async closeVisitIfDischarged(): Promise<void> {
    const { $zanvikTranslate, messagingService, visitService } = this.services
    if (!this.visitToClose) return
    const { data } = await visitService.getVisitSummary(this.visitToClose)
    const { admissionDetails, dischargeDetails } = data as { admissionDetails?: unknown; dischargeDetails?: unknown }
    if (admissionDetails && !dischargeDetails)
      return messagingService.showMessage('error', 'REGISTRATION_VISIT_CANNOT_BE_CLOSED')
    if (!window.confirm($zanvikTranslate.translate('REGISTRATION_CONFIRM_CLOSE_VISIT'))) return
    await visitService.endVisit(this.visitToClose)
    openAddress(this.services, Constants.patientSearchURL)
  }

  private async load(): Promise<PatientForm> {
    const { formService, openmrsPatientMapper, patientService } = this.services
    const [profile, encounter] = await Promise.all([
      patientService.get(this.patientUuid),
      this.activeEncounter(),
      this.findVisitToClose(),
    ])
    const patient = Object.assign(openmrsPatientMapper.map(profile), {
      name: profile.patient.person.names?.[0]?.display,
    })
    this.storedForms = (await formService.getFormList(encounter.encounterUuid)).data
    await this.show(patient, encounter)
    return patient
  }

  private async show(patient: PatientForm, encounter: LoadedEncounter): Promise<void> {
    const sheet = new VisitSheet(this.services, patient, encounter, this.storedForms)
    this.stopWatching()
    this.hasUnsaved = false
    this.stopWatching = sheet.watch(
      () => this.hasUnsaved,
      () => {
        this.hasUnsaved = true
      },
    )
    this.sheet = sheet
    await sheet.open()
    this.record = this.recordOf(sheet)
  }

  private async findVisitToClose(): Promise<void> {
    const { constants, initialization, session, visitService } = this.services
    const { visitLocation } = initialization
    const mayClose = [constants.closeVisitPrivilege, constants.deleteVisitsPrivilege].some(name =>
      holdsPrivilege(session.currentUser?.privileges ?? [], name),
    )
    if (!visitLocation || !mayClose) return
    const { data } = await visitService.search({ ...ACTIVE_VISITS, patient: this.patientUuid })
    this.visitToClose = data.results.find(
      ({ location }) => (location as { uuid?: string } | null)?.uuid === visitLocation,
    )?.uuid
  }

  private get origin() {
    const { sessionService, settings } = this.services
    return {
      patientUuid: this.patientUuid,
      locationUuid: sessionService.getLoginLocationUuid(),
      encounterTypeUuid: settings.regEncounterConfiguration.encounterTypes?.[Constants.registrationEncounterType],
    }
  }

  private async activeEncounter() {
    const { encounterService, session } = this.services
    const { encounterTypeUuid, ...where } = this.origin
    const providerUuids = session.currentProvider ? [session.currentProvider.uuid] : []
    return (
      await encounterService.find({
        ...where,
        providerUuids,
        includeAll: false,
        encounterTypeUuids: [encounterTypeUuid],
      })
    ).data
  }

  /** What the page shows as saved is corrected where it was saved, however long ago that was. */
  private recordOf({ origin = {} }: VisitSheet): EncounterRecord {
    const settings = this.services.conceptSetUiConfigService.getConfig()
    return new EncounterRecord(this.services, {
      loaded: origin,
      running: () => this.activeEncounter(),
      beside: (entered, recorded) => overRecorded(entered, recorded, settings),
    })
  }

  private async store(sheet: VisitSheet) {
    const { $zanvikCookieStore, constants, session } = this.services
    const forADay = { path: '/', expires: 1 }
    $zanvikCookieStore.put(constants.grantProviderAccessDataCookieName, session.currentProvider, forADay)
    return this.record?.save({
      ...this.origin,
      orders: [],
      drugOrders: [],
      extensions: {},
      observations: sheet.toRecords(),
    })
  }

  private async save(patient: PatientForm, sheet: VisitSheet): Promise<void> {
    const { messagingService, router, settings } = this.services
    const saved = await stayUntilSaved(router, () => this.store(sheet)).catch(failure => {
      messagingService.showMessage('error', 'REGISTRATION_NOT_SAVED_KEY')
      reportError(failure)
    })
    if (!saved) return
    await this.show(patient, saved)
    messagingService.showMessage('info', 'REGISTRATION_LABEL_SAVED')
    const forwardUrl = settings.descriptor.getConfigValue<string>('afterVisitSaveForwardUrl')
    if (forwardUrl) openAddress(this.services, formatUrl(forwardUrl, { patientUuid: this.patientUuid }))
  }
}
