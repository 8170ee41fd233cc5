/*
 * Holds the staff of the hospital, with what they may do and how they log in, and turns an account
 * into the shapes in which the server answers. The privilege lists build on one another, from the
 * desk over the bedside to the clinicians. Accounts are made afresh on each call, so a changed
 * password or property stays within one hospital.
 */
import { uuidOf } from './seed'

/**
 * Someone without a user name is found and shown by the system identifier. The empty name is
 * skipped in the search, so it matches nobody.
 */
export interface Account {
  /** Empty for whoever logs in by the system identifier. */
  readonly username: string
  readonly systemId: string
  readonly uuid: string
  readonly personUuid: string
  readonly providerUuid: string
  readonly providerId: number
  readonly name: string
  readonly privileges: readonly string[]
  /** Asked for a one-time password after user name and password. */
  readonly oneTimePassword?: string
  /**
   * This and the properties are the only fields that may change after the account is made.
   */
  password: string
  userProperties: Record<string, string>
}

/**
 * A name added here reaches all four accounts, because the other lists include this one.
 */
const atDesk = [
  'app:home',
  'app:registration',
  'View Patients',
  'Edit Patients',
  'Add Patients',
  'Add Visits',
  'Edit Visits',
  'Edit Users',
  'Get Patients',
  'Get Encounters',
]
const atBedside = [
  ...atDesk,
  'app:clinical',
  'app:clinical:diagnosisTab',
  'app:clinical:dispositionTab',
  'app:clinical:observationTab',
  'app:clinical:consultationTab',
  'app:clinical:locationpicker',
  'app:common:closeVisit',
]
const clinicians = [
  ...atBedside,
  'app:clinical:ordersTab',
  'app:clinical:treatmentTab',
  'app:clinical:deleteDiagnosis',
  'app:clinical:retrospective',
  'app:clinical:onbehalf',
  'app:clinical:grantProviderAccess',
  'Delete Visits',
]

/**
 * The user name must be in lower case, since accountNamed lowers only the name it is asked for.
 * The three uuids derive from it, so another user name also means other uuids. The number serves
 * twice: 2 gives the provider 2 and the system identifier "1-2".
 */
function account(
  username: string,
  password: string,
  name: string,
  id: number,
  privileges: string[],
  oneTimePassword?: string,
): Account {
  return {
    username,
    systemId: `1-${id}`,
    password,
    name,
    privileges,
    oneTimePassword,
    uuid: uuidOf('user', username),
    personUuid: uuidOf('person', username),
    providerUuid: uuidOf('provider', username),
    providerId: id,
    userProperties: { defaultLocale: 'en' },
  }
}

/** The people who work in the invented hospital. */
export const newAccounts = (): Account[] => [
  account('nurse', 'Nurse123', 'Hema Rawal', 1, atBedside),
  account('doctor', 'Doctor123', 'Prakash Dhami', 2, [...clinicians, 'zanvik:clinical:dispense']),
  account('visitor', 'Visitor123', 'Lhamu Bhotia', 3, clinicians, '123456'),
  account('clerk', 'Clerk123', 'Kamal Thapa', 4, atDesk),
]

const RECORDS = [
  'Concepts',
  'Encounters',
  'Forms',
  'Locations',
  'Observations',
  'Orders',
  'Patients',
  'Users',
  'Visits',
]

/** Those of the server itself, which nobody here needs, and those that people have. */
export const privilegesOf = (accounts: readonly Account[]): readonly string[] => {
  // Six verbs with nine kinds of records make 54 names, such as "Get Patients".
  const own = ['Add', 'Delete', 'Edit', 'Get', 'Manage', 'Purge'].flatMap(may => RECORDS.map(name => `${may} ${name}`))
  // The set drops names that occur on both sides, such as "Edit Patients", or with several people.
  return [...new Set([...own, ...accounts.flatMap(({ privileges }) => privileges)])]
}

/** The server finds people by either name, in any case. */
export const accountNamed = (accounts: readonly Account[], name: string): Account | undefined =>
  accounts.find(({ username, systemId }) => [username, systemId].some(own => own && own === name.toLowerCase()))

/**
 * The fallback uses || because a missing user name is empty text, which ?? would keep.
 */
export const providerOf = (person: Account) => ({
  id: person.providerId,
  uuid: person.providerUuid,
  name: person.name,
  identifier: person.username || person.systemId,
  display: `${person.username || person.systemId} - ${person.name}`,
  person: { uuid: person.personUuid, display: person.name, preferredName: { display: person.name } },
  retired: false,
})

/** A provider as an encounter names them. */
export const providerInEncounter = ({ providerUuid, name }: Account) => ({
  uuid: providerUuid,
  name,
  encounterRoleUuid: null,
})

/**
 * Fields are picked one by one, which keeps the password and the one-time password out of the
 * answer. The properties are the account's own object, not a copy.
 */
export const userOf = (person: Account) => ({
  uuid: person.uuid,
  username: person.username || null,
  systemId: person.systemId,
  display: person.username || person.systemId,
  person: { uuid: person.personUuid, display: person.name },
  privileges: person.privileges.map(name => ({ name, retired: false })),
  userProperties: person.userProperties,
  retired: false,
})
