export interface ProviderRecord {
  readonly uuid: string
  readonly display?: string
  readonly [field: string]: unknown
}
