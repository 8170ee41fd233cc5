/**
 * Inserts the rows that the store makes of a group of records into a database of the same tables, as durably, with
 * nothing around it. Making the rows is not timed, and the index of the patient search is left out: both count against
 * the store.
 */
import initSqlite from '@sqlite.org/sqlite-wasm'
import { Databases } from '../../../app/common/offline/store/core/databases'
import { storeOperations } from '../../../app/common/offline/store/core/operations'
import type { SqlValue } from '../../../app/common/offline/store/core/sql/sql'
import { WasmSql } from '../../../app/common/offline/store/core/sql/wasmSql'
import type { GroupedWrite } from '../../../app/common/offline/store/localStore'
import { DURABLE } from '../../../app/common/offline/store/worker/browserFiles'
import { typeList } from './records'

interface Insert {
  readonly statement: string
  readonly values: readonly SqlValue[]
}

const inserts: Insert[] = []

/** Notes each row that is written, as a plain insert. Only the marker takes the place of an earlier row. */
class NotingSql extends WasmSql {
  override run(text: string, values: readonly SqlValue[] = []): void {
    const [plain = '', onConflict] = text.split('ON CONFLICT')
    if (onConflict) inserts.push({ statement: text.includes('event_log_marker') ? text : plain, values })
    super.run(text, values)
  }
}

async function start() {
  const sqlite = await initSqlite()
  const pool = await sqlite.installOpfsSAHPoolVfs({ name: 'plain' })
  const onDisk = new Databases(name => new WasmSql(sqlite, new pool.OpfsSAHPoolDb(`/${name}`).exec(DURABLE))).named(
    'plain',
  )
  const rowMaker = storeOperations(new Databases(() => new NotingSql(sqlite, new sqlite.oo1.DB(':memory:'))), 'rows')
  rowMaker.insertReferenceData('PersonAttributeType', typeList, null)
  return { onDisk, rowMaker }
}
const started = start()

async function timeInserts(writes: readonly GroupedWrite[]): Promise<number> {
  const { onDisk, rowMaker } = await started
  inserts.length = 0
  rowMaker.writeGroup(writes)
  if (inserts.length < writes.length) throw new Error('The rows of a group were not noted')
  const start = performance.now()
  onDisk.transaction(() => {
    for (const { statement, values } of inserts) onDisk.run(statement, values)
  })
  return performance.now() - start
}

self.onmessage = async ({ data }) => self.postMessage(await timeInserts(data).catch(failure => failure))
