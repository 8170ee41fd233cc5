import { model } from '../page/model'
import type { Privilege, UserRecord } from '../records/user'

/** A patient whom the user has opened before. */
export interface ViewedPatient {
  readonly uuid: string
  readonly name: string
  readonly identifier: string
}

const SEPARATOR = '###'
const split = (text?: string) => (text ? text.split(SEPARATOR) : [])
const toggle = (names: readonly string[], name: string) =>
  names.includes(name) ? names.filter(one => one !== name) : [...names, name]

function readList(text?: string): readonly ViewedPatient[] {
  try {
    const patients = JSON.parse(text || '[]')
    return Array.isArray(patients) ? patients : []
  } catch {
    return [] // The server may have cut a long text short; the list starts anew then.
  }
}

/** The logged-in user, with the preferences that screens edit. What is edited lasts only once it is saved. */
export class User {
  readonly uuid: string
  readonly username: string
  readonly person: UserRecord['person']
  readonly privileges: readonly Privilege[]
  userProperties: Readonly<Record<string, string>>
  favouriteObsTemplates: readonly string[]
  favouriteWards: readonly string[]
  recentlyViewedPatients: readonly ViewedPatient[]

  constructor(
    { uuid, username, person, privileges, userProperties, ...otherFields }: UserRecord,
    /** Name of the login location. */
    readonly currentLocation?: string,
  ) {
    this.uuid = uuid
    this.username = username
    this.person = person
    this.privileges = privileges ?? []
    this.userProperties = userProperties ?? {}
    this.favouriteObsTemplates = split(this.userProperties.favouriteObsTemplates)
    this.favouriteWards = split(this.userProperties.favouriteWards)
    this.recentlyViewedPatients = readList(this.userProperties.recentlyViewedPatients)
    model(this)
    // Only now: all models of a class must begin with the same fields.
    Object.assign(this, otherFields)
  }

  /** The user as the server takes it: a copy, with the lists as texts among the properties. */
  toContract(): UserRecord {
    const { favouriteObsTemplates, favouriteWards, recentlyViewedPatients, ...record } = this
    return JSON.parse(
      JSON.stringify({
        ...record,
        userProperties: {
          ...record.userProperties,
          favouriteObsTemplates: favouriteObsTemplates.join(SEPARATOR),
          favouriteWards: favouriteWards.join(SEPARATOR),
          recentlyViewedPatients: JSON.stringify(recentlyViewedPatients),
        },
      }),
    )
  }

  addDefaultLocale(locale: string): void {
    this.userProperties = { ...this.userProperties, defaultLocale: locale }
  }

  /**
   * Puts a patient first who is not in the list yet. One who is keeps the place, under the name and number of today:
   * whoever was registered without a network gets the number later.
   */
  addToRecentlyViewed({ uuid, name, identifier }: ViewedPatient, maximum?: number): void {
    const seen = { uuid, name, identifier }
    const known = this.recentlyViewedPatients
    this.recentlyViewedPatients = known.some(patient => patient.uuid === uuid)
      ? known.map(patient => (patient.uuid === uuid ? seen : patient))
      : [seen, ...known].slice(0, maximum)
  }

  isFavouriteObsTemplate(conceptName: string): boolean {
    return this.favouriteObsTemplates.includes(conceptName)
  }

  toggleFavoriteObsTemplate(conceptName: string): void {
    this.favouriteObsTemplates = toggle(this.favouriteObsTemplates, conceptName)
  }

  isFavouriteWard(wardName: string): boolean {
    return this.favouriteWards.includes(wardName)
  }

  toggleFavoriteWard(wardName: string): void {
    this.favouriteWards = toggle(this.favouriteWards, wardName)
  }
}
