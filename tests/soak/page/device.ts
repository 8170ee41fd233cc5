/*
 * Calls the app's own services inside a page, without any screens. One set of services is created
 * per page, and the rest builds the forms and drafts they take. Order matters: logIn or join sets
 * the clock and initialises the database, fill downloads the first records, and then patients and
 * encounters can be read, changed and synchronised. Errors of the downloads come back as text,
 * while those of other calls reject.
 */
import { asValue } from 'awilix'
import { type RuntimeServices, runtimeServices } from '../../../app/common/appFramework/runtimeServices'
import type { LoadedEncounter } from '../../../app/common/domain/consultation/consultation'
import {
  AttributeTypeMapper,
  type ServerAttributeType,
} from '../../../app/common/domain/registration/attributeTypeMapper'
import { Identifiers } from '../../../app/common/domain/registration/identifiers'
import { OpenmrsPatientMapper } from '../../../app/common/domain/registration/openmrsPatientMapper'
import { Patient, type PatientForm } from '../../../app/common/domain/registration/patient'
import { PatientConfig } from '../../../app/common/domain/registration/patientConfig'
import { storeOf } from '../../../app/common/offline/store/storeOf'
import { type StoreServices, storeServices } from '../../../app/common/offline/store/storeServices'
import { type SyncServices, syncServices } from '../../../app/common/offline/sync/syncServices'
import { createPage } from '../../../app/common/page/createPage'
import { type PageServices, pageServices } from '../../../app/common/page/services'
import type { NamedRecord } from '../../../app/common/records/common'
import type { EncounterDraft, EncounterTransaction } from '../../../app/common/records/encounter'
import type { PatientProfile, PatientRecord } from '../../../app/common/records/patient'
import { deviceStrategies } from '../../../app/common/strategies/device'
import type { PatientServiceStrategy } from '../../../app/common/strategies/device/patients/patientServiceStrategy'
import type { DomainServices } from '../../../app/common/strategies/domainServices'
import { EncounterRecord } from '../../../app/common/strategies/recording/encounterRecord'
import { runningEncounter } from '../../../app/common/strategies/recording/runningEncounter'
import type { SharedServices } from '../../../app/common/strategies/shared'
import { clock } from '../../../app/common/util/dates/clock'
import { attributeTypes, identifierTypes } from '../../../sandbox/server/hospital/registry'

type Services = PageServices &
  RuntimeServices &
  StoreServices &
  SyncServices &
  DomainServices &
  SharedServices & { readonly patientServiceStrategy: PatientServiceStrategy }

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

/** What is typed into a patient's form. */
interface Typed extends Pick<PatientForm, 'middleName' | 'familyName' | 'gender'> {
  readonly cityVillage: string
  readonly phoneNumber: string
}

const types = new AttributeTypeMapper().mapFromOpenmrsAttributeTypes(attributeTypes as readonly ServerAttributeType[])
/**
 * The services and the helpers built by hand below share this object, so they agree on attribute
 * and identifier types.
 */
const patientConfiguration = new PatientConfig(types.attributeTypes, identifierTypes)
const FILLED = 'isFilled'

/**
 * Changes the given form in place and returns it. The address is copied with its village replaced,
 * so its other fields stay; the remaining typed fields land on the form itself.
 */
const fill = (form: PatientForm, { cityVillage, ...fields }: Typed): PatientForm =>
  Object.assign(form, fields, { address: { ...form.address, cityVillage } })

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
  /**
   * Field initialisers run from top to bottom, so services and identifiers must stand above this
   * one, and this one above the mapper.
   */
  private readonly patient = new Patient({ age: this.services.age, identifiers: this.identifiers })
  private readonly mapper = new OpenmrsPatientMapper({
    age: this.services.age,
    clock,
    constants: this.services.constants,
    identifiers: this.identifiers,
    patient: this.patient,
    patientConfiguration,
  })

  async logIn({ username, password, location, clockAhead, platform }: Login): Promise<void> {
    const { constants, offlineService, sessionService } = this.services
    // Date.now() is read at each call, so the shifted clock keeps running: with clockAhead 120000,
    // 10:00 reads as 10:02.
    clock.now = () => new Date(Date.now() + clockAhead)
    offlineService.setAppPlatform(platform)
    await sessionService.loginUser(username, password, location)
    await sessionService.loadCredentials()
    offlineService.setItem(constants.LoginInformation, { username, currentLocation: location })
    await this.join(clockAhead)
  }

  /** Starts a further window of a device on which somebody is logged in. */
  async join(clockAhead: number): Promise<void> {
    // Needed here too, because a further window enters through join without logIn, and its page
    // has a clock of its own.
    clock.now = () => new Date(Date.now() + clockAhead)
    await this.services.sessionService.loadProviders()
    await this.services.offlineDbInitialization()
  }

  /**
   * The first synchronisation; answers why it failed. A killed browser forgets its latest key-value entries, and then
   * goes through it again.
   */
  async fill(): Promise<string | undefined> {
    // With the mark present the answer is undefined, just as after a successful download. After a
    // failure the mark is still missing, so the next call downloads again.
    return this.services.offlineService.getItem(FILLED) ? undefined : troubleOf(this.download())
  }

  private async download(): Promise<void> {
    const { offlineLocationInitialization, offlinePull, offlineReferenceDataInitialization, offlineService } =
      this.services
    // A repeated run that finds the categories stored skips reference data and locations and goes
    // straight to the pull.
    if (!offlineService.getItem('eventLogCategories')) {
      await offlineReferenceDataInitialization(true)
      await offlineLocationInitialization()
    }
    await offlinePull(true)
    // Has to come last: set earlier, it would make a device killed during the pull count as
    // filled.
    offlineService.setItem(FILLED, true)
  }

  /** Sends and downloads records once. Answers what is left undone, if anything. */
  async synchronise(): Promise<string | undefined> {
    const { eventQueue, offlinePush, offlineSyncInitialization } = this.services
    const pushed = await offlinePush()
    // Tried even if the push didn't succeed, and its error is kept as text so that the queue is
    // still looked at.
    const trouble = await troubleOf(offlineSyncInitialization(false))
    // The push outcome outranks a queue that isn't empty, and that outranks the download's error.
    // Undefined means that the push succeeded, nothing waits and the download went through.
    if (pushed !== 'succeeded') return `The push ended as ${pushed}`
    return (await eventQueue.isEmpty()) ? trouble : 'Something still waits to be sent'
  }

  /**
   * The patient is undefined if the store has no profile for the uuid. Encounters are taken out of
   * their stored wrappers.
   */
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

  async register(typed: Typed): Promise<string | undefined> {
    // Months count from zero, so this is 17 April 1992. Patients registered here differ in their
    // typed fields alone.
    const form = Object.assign(this.patient.create(), { givenName: 'Asha', birthdate: new Date(1992, 3, 17) })
    return (await this.services.patientServiceStrategy.create(fill(form, typed))).data?.patient.uuid
  }

  async edit(uuid: string, typed: Typed): Promise<void> {
    // A function of the stored profile, so that the typed fields are laid over the stored ones and
    // the others keep their values.
    const edit = (stored: PatientProfile) => fill(this.mapper.map(stored), typed)
    await this.services.patientServiceStrategy.update(uuid, edit, attributeTypes)
  }

  /** The encounter that a consultation opens with. */
  async openEncounter(patientUuid: string): Promise<EncounterDraft> {
    // The uuid follows the spread, so it wins over whatever the running encounter holds under that
    // name.
    return { ...(await runningEncounter(this.services, { patientUuid })), patientUuid }
  }

  /** Answers the encounter as the screen shows it from then on. */
  saveEncounter(draft: EncounterDraft, shown: EncounterDraft): Promise<EncounterDraft> {
    const { patientUuid } = draft
    // A function, so the running encounter is looked up when the record asks for it, not
    // beforehand.
    const running = () => runningEncounter(this.services, { patientUuid })
    return new EncounterRecord(this.services, { loaded: shown as LoadedEncounter, running }).save(draft)
  }
}
