/** What most records of the server have. */
export interface NamedRecord {
  readonly uuid: string
  readonly name?: string
  readonly display?: string
  readonly [field: string]: unknown
}

/** Answer of the domain services, shaped like an HTTP answer whether it came from the server or from the store. */
export interface Envelope<T = unknown> {
  readonly data: T
}

/** A list as the server answers it. */
export interface Results<T> {
  readonly results: readonly T[]
}
