import { randomUUID } from 'node:crypto'
import type { EncounterTransaction } from '../../../app/common/records/encounter'
import type { PatientProfile, PatientRecord } from '../../../app/common/records/patient'
import { InvalidSubmission, Refusal } from '../http/answers'
import { core, V1 } from '../http/paths'
import { type Account, newAccounts } from './accounts'
import { momentOf } from './dates'
import { EventLog } from './eventLog'
import { type Habits, usualHabits } from './habits'
import type { OneTimePassword } from './oneTimePassword'
import type { LabLine } from './ordering/laboratory'
import { Identifiers } from './people/identifiers'
import { Patients } from './people/patients'
import { Population } from './people/population'
import { settleProfile } from './people/registration'
import { type Relationship, Relationships } from './people/relationships'
import { Enrolments } from './programs/enrolments'
import { enrolSample } from './programs/pastEnrolments'
import { newProperties } from './properties'
import { Encounters } from './records/encounters'
import { markRevisedDiagnoses, withFirstDiagnoses } from './records/revisedDiagnoses'
import { Visits } from './records/visits'

export interface HospitalOptions {
  /** How many patients the hospital knows. */
  readonly patients?: number
  /** The day on which the invented past ends; a fixed one, so that tests find the same dates on every day. */
  readonly today?: Date
  /** In what this hospital's server differs from the standard one. */
  readonly habits?: Partial<Habits>
}

export const patientAddress = (uuid: string): string => `${V1}/patient/${uuid}?v=full`
export const encounterAddress = (uuid: string): string => `${core}/zanvikencounter/${uuid}?includeAll=true`

/** Everything that the server keeps while it runs. */
export class Hospital {
  readonly habits: Habits
  readonly accounts = newAccounts()
  readonly properties = newProperties()
  readonly sessions = new Map<string, Account>()
  /** Sessions in which nobody has logged in. */
  readonly visitors = new Set<string>()
  readonly oneTimePasswords = new Map<string, OneTimePassword>()
  readonly enrolments = new Enrolments()
  readonly log = new EventLog()
  readonly relationships = new Relationships()
  /** By patient, in the place of the invented ones. */
  readonly labResults = new Map<string, readonly LabLine[]>()
  /** Patients beside the invented people whom the prepared files hold, so that a new device has them at once. */
  readonly filed: string[] = []
  /** Units and routes of drugs that an administrator has taken out. */
  readonly takenOut = new Set<string>()
  /** By visit. */
  readonly beds = new Map<string, { readonly ward: string; readonly bedNumber: string }>()
  readonly population: Population
  readonly patients: Patients
  readonly visits: Visits
  readonly encounters: Encounters
  private readonly identifiers: Identifiers

  constructor({ patients = 200, today = new Date('2026-12-20T04:00:00Z'), habits }: HospitalOptions = {}) {
    this.habits = { ...usualHabits, ...habits }
    this.population = new Population(patients, today)
    enrolSample(this.enrolments, this.population, this.accounts[0] as Account, today)
    this.patients = new Patients(this.population)
    this.identifiers = new Identifiers(this.patients)
    this.visits = new Visits(this.population, this.habits)
    this.encounters = new Encounters(this.population, this.visits, this.accounts, this.habits, this.takenOut)
  }

  /** Beside those that it has. */
  offerLanguages(languages: readonly string[]): void {
    const offered = this.properties['locale.allowed.list']?.split(', ') ?? []
    this.properties['locale.allowed.list'] = [...new Set([...offered, ...languages])].join(', ')
  }

  expireOneTimePasswords(): void {
    for (const code of this.oneTimePasswords.values()) code.expired = true
  }

  register(profile: PatientProfile): PatientRecord {
    const { uuid } = profile.patient
    if (this.patients.find(uuid)) throw new Refusal(400, 'Could not save the patient')
    return this.keepPatient(uuid, profile)
  }

  updatePatient(uuid: string, profile: PatientProfile): PatientRecord | undefined {
    return this.patients.find(uuid) && this.keepPatient(uuid, profile)
  }

  private keepPatient(uuid: string, profile: PatientProfile): PatientRecord {
    const record = settleProfile(uuid, profile, this.patients.find(uuid), this.identifiers)
    if (profile.image) this.patients.pictures.set(uuid, Buffer.from(profile.image, 'base64'))
    this.relationships.keep(
      { uuid, display: String(record.person.display) },
      (profile.relationships ?? []) as Relationship[],
    )
    this.changePatient(record)
    return record
  }

  /** Keeps a patient's new record and tells the devices. */
  changePatient(record: PatientRecord): void {
    this.patients.write(record)
    this.log.append('patient', {
      category: 'patient',
      object: patientAddress(record.uuid),
      area: this.patients.areaOf(record),
    })
  }

  /** Takes in an encounter; the online client leaves it to the server to name a new one. */
  saveEncounter(sent: EncounterTransaction, user: Account): EncounterTransaction | undefined {
    const patient = this.patients.find(sent.patientUuid)
    if (!patient) throw new Refusal(400, `There is no patient ${sent.patientUuid}`)
    const [at, birth] = [momentOf(sent.encounterDateTime), momentOf(patient.person.birthdate)]
    if (at && birth && at < birth && !this.encounters.find(sent.encounterUuid))
      throw new InvalidSubmission('A visit cannot start before the birth of the patient', 'startDatetime')
    const zanvikDiagnoses = withFirstDiagnoses(sent, this.encounters)
    const encounterUuid = sent.encounterUuid || randomUUID()
    const changed = this.encounters.save({ ...sent, encounterUuid, zanvikDiagnoses }, user)
    markRevisedDiagnoses(sent, this)
    for (const { encounterUuid } of changed) this.tellOfEncounter(encounterUuid, patient)
    return changed[0]
  }

  /** Changes the encounter that holds a record which is known by its own identifier alone; false when there is none. */
  amend(
    holds: (encounter: EncounterTransaction) => boolean,
    change: (encounter: EncounterTransaction) => EncounterTransaction,
  ): boolean {
    const encounter = this.encounters.holding(holds)
    const patient = encounter && this.patients.find(encounter.patientUuid)
    if (!encounter || !patient) return false
    this.encounters.write(change(encounter))
    this.tellOfEncounter(encounter.encounterUuid, patient)
    return true
  }

  private tellOfEncounter(uuid: string, patient: PatientRecord): void {
    this.log.append('encounter', {
      category: 'Encounter',
      object: encounterAddress(uuid),
      area: this.patients.areaOf(patient),
    })
  }
}
