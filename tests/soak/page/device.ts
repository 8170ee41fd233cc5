import { asValue } from 'awilix'
import { type RuntimeServices, runtimeServices } from '../../../app/common/appFramework/runtimeServices'
import { Identifiers } from '../../../app/common/domain/registration/identifiers'
import { Patient, type PatientForm } from '../../../app/common/domain/registration/patient'
import { storeOf } from '../../../app/common/offline/store/storeOf'
import { type StoreServices, storeServices } from '../../../app/common/offline/store/storeServices'
import { type SyncServices, syncServices } from '../../../app/common/offline/sync/syncServices'
import { createPage } from '../../../app/common/page/createPage'
import { type PageServices, pageServices } from '../../../app/common/page/services'
import type { NamedRecord } from '../../../app/common/records/common'
import type { EncounterDraft, EncounterTransaction } from '../../../app/common/records/encounter'
import type { PatientRecord } from '../../../app/common/records/patient'
import { deviceStrategies } from '../../../app/common/strategies/device'
import type { PatientServiceStrategy } from '../../../app/common/strategies/device/patients/patientServiceStrategy'
import type { DomainServices } from '../../../app/common/strategies/domainServices'
import { clock } from '../../../app/common/util/dates/clock'
import { attributeTypes, identifierTypes } from '../../../sandbox/server/hospital/registry'

type Services = PageServices &
  RuntimeServices &
  StoreServices &
  SyncServices &
  DomainServices & { readonly patientServiceStrategy: PatientServiceStrategy }

interface Login {
  readonly username: string
  readonly password: string
  readonly location: NamedRecord
  /** Milliseconds by which the device's clock is ahead: so much time has passed while it was switched off. */
  readonly clockAhead: number
  readonly platform: 'android' | 'chrome-app'
}

export interface PatientFile {
  readonly patient: PatientRecord | undefined
  readonly encounters: readonly EncounterTransaction[]
}

type Names = Pick<PatientForm, 'middleName' | 'familyName'>

const patientConfiguration = { identifierTypes, attributeTypes }
const FILLED = 'isFilled'

/** Why the work failed; nothing when it didn't. */
const troubleOf = (work: Promise<unknown>): Promise<string | undefined> => work.then(() => undefined, String)

/** The services of a device, called in the order in which its pages call them. */
export class Device {
  private readonly services = createPage<Services>(
    pageServices,
    runtimeServices,
    storeServices,
    syncServices,
    deviceStrategies,
    {
      patientConfiguration: asValue(patientConfiguration),
    },
  ).services
  private readonly identifiers = new Identifiers({
    patientConfiguration,
    preferences: { hasOldIdentifier: false, identifierPrefix: 'VIL' },
  })

  async logIn({ username, password, location, clockAhead, platform }: Login): Promise<void> {
    const { constants, offlineService, sessionService } = this.services
    clock.now = () => new Date(Date.now() + clockAhead)
    offlineService.setAppPlatform(platform)
    await sessionService.loginUser(username, password, location)
    await sessionService.loadCredentials()
    offlineService.setItem(constants.LoginInformation, { username, currentLocation: location })
    await this.join(clockAhead)
  }

  /** Starts a further window of a device on which somebody is logged in. */
  async join(clockAhead: number): Promise<void> {
    clock.now = () => new Date(Date.now() + clockAhead)
    await this.services.sessionService.loadProviders()
    await this.services.offlineDbInitialization()
  }

  /**
   * The first synchronisation; answers why it failed. A killed browser forgets its latest key-value entries, and then
   * goes through it again.
   */
  async fill(): Promise<string | undefined> {
    return this.services.offlineService.getItem(FILLED) ? undefined : troubleOf(this.download())
  }

  private async download(): Promise<void> {
    const { offlineLocationInitialization, offlinePull, offlineReferenceDataInitialization, offlineService } =
      this.services
    if (!offlineService.getItem('eventLogCategories')) {
      await offlineReferenceDataInitialization(true)
      await offlineLocationInitialization()
    }
    await offlinePull(true)
    offlineService.setItem(FILLED, true)
  }

  /** Sends and downloads records once. Answers what is left undone, if anything. */
  async synchronise(): Promise<string | undefined> {
    const { eventQueue, offlinePush, offlineSyncInitialization } = this.services
    const pushed = await offlinePush()
    const trouble = await troubleOf(offlineSyncInitialization(false))
    if (pushed !== 'succeeded') return `The push ended as ${pushed}`
    return (await eventQueue.isEmpty()) ? trouble : 'Something still waits to be sent'
  }

  async fileOf(patientUuid: string): Promise<PatientFile> {
    const store = storeOf(this.services)
    const [profile, stored] = await Promise.all([
      store.getPatientByUuid(patientUuid),
      store.getEncountersByPatientUuid(patientUuid),
    ])
    return { patient: profile?.patient, encounters: stored.map(({ encounter }) => encounter) }
  }

  async findPatient(name: string): Promise<string | undefined> {
    return (await this.services.patientServiceStrategy.search({ params: { q: name } })).pageOfResults[0]?.uuid
  }

  async register(names: Names): Promise<string | undefined> {
    return (await this.services.patientServiceStrategy.create(this.formWith(names))).data?.patient.uuid
  }

  async rename(uuid: string, middleName: string): Promise<void> {
    const { patientServiceStrategy } = this.services
    const { patient } = await patientServiceStrategy.get(uuid)
    const numbers = this.identifiers.mapIdentifiers(patient.identifiers ?? [])
    const form = this.formWith({
      uuid,
      middleName,
      familyName: patient.person.preferredName?.familyName ?? undefined,
      ...numbers,
    })
    await patientServiceStrategy.update(form, patient, attributeTypes)
  }

  private formWith(fields: Partial<PatientForm>): PatientForm {
    const form = new Patient({ age: this.services.age, identifiers: this.identifiers }).create()
    return Object.assign(
      form,
      { givenName: 'Asha', gender: 'F', birthdate: new Date(1992, 3, 17), address: { cityVillage: 'Rampur' } },
      fields,
    )
  }

  /** The encounter that a consultation opens with. */
  async openEncounter(patientUuid: string): Promise<EncounterDraft> {
    const { encounterService, session } = this.services
    const { data } = await encounterService.find({ patientUuid, providerUuids: [session.currentProvider?.uuid ?? ''] })
    return { ...data, patientUuid }
  }

  async saveEncounter(draft: EncounterDraft): Promise<EncounterDraft> {
    return (await this.services.encounterService.create(draft)).data
  }
}
