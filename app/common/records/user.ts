import type { NamedRecord } from './common'

export interface ProviderRecord {
  readonly uuid: string
  readonly display?: string
  readonly [field: string]: unknown
}

/** Digest of a password as the device keeps it: 64 bytes, four to a signed number with the highest byte first. */
export interface PasswordDigest {
  readonly words: readonly number[]
  readonly sigBytes: number
}

/** The last login on this device, which a login without the server is checked against. */
export interface LoginInformation {
  readonly username: string
  readonly password: PasswordDigest
  readonly currentLocation: NamedRecord
}

export interface Privilege {
  readonly name: string
  readonly retired?: boolean
}

/** A user as the server hands it out. */
export interface UserRecord {
  readonly uuid: string
  readonly username: string
  readonly person?: { readonly uuid: string }
  readonly privileges?: readonly Privilege[]
  readonly userProperties?: Readonly<Record<string, string>>
  readonly [field: string]: unknown
}
