import { clock } from '../../../util/dates/clock'
import type { Database, GroupedWrite } from '../localStore'
import type { Databases } from './databases'
import { metaDataOperations } from './metaDataOperations'
import { patientOperations } from './patientOperations'
import type { Scope } from './scope'

/**
 * What the store does on every platform, at once, with records that are JSON copies. `current` is the patient database
 * of the operations that name none: it comes with the call, so that nothing here is forgotten when the store is started
 * anew.
 */
export function storeOperations(databases: Databases, current: Database | undefined, now = () => clock.now()) {
  const scope: Scope = {
    metaData: () => databases.metaData,
    patients: database => databases.ofPatients(database ?? current),
    now,
  }
  return {
    ...patientOperations(scope),
    ...metaDataOperations(scope),
    initSchema: (name: string): Database => {
      databases.named(name)
      return name
    },
    writeGroup: (writes: readonly GroupedWrite[], database?: Database | null): void =>
      writeGroup(databases, database ?? current, now, writes),
  }
}

export type StoreOperations = ReturnType<typeof storeOperations>

/** Carries out an operation that is known by its name only, as it is at the far end of a line. */
export const carryOut = (
  operations: StoreOperations,
  operation: keyof StoreOperations,
  args: readonly unknown[],
): unknown => Reflect.apply(operations[operation], undefined, args)

/**
 * An object and its marker lie in one database, and are stored together or not at all. Only the note that a concept or
 * a form is postponed lies in another than its marker: it is stored first, so that no marker passes an object that
 * nothing tells of.
 */
function writeGroup(
  databases: Databases,
  database: Database | undefined,
  now: () => Date,
  writes: readonly GroupedWrite[],
): void {
  const operations = storeOperations(databases, database, now)
  const write = () => {
    for (const { operation, args } of writes) carryOut(operations, operation, args)
  }
  databases.metaData.transaction(() => (database ? databases.named(database).transaction(write) : write()))
}
