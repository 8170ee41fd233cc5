import type { Database } from '../localStore'
import type { Sql } from './sql/sql'

/** What operations work on. */
export interface Scope {
  readonly metaData: () => Sql
  /** The patient database given, or the current one. */
  readonly patients: (database?: Database | null) => Sql
  readonly now: () => Date
}
