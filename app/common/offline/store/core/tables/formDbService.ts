import type { FormRecord } from '../../../../records/metadata'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

export const insertForm = (sql: Sql, form: FormRecord): void => upsert(sql, tables.Form, form)

export const getAllForms = (sql: Sql) =>
  select<Omit<FormRecord, 'resources'>>(sql, tables.Form, ['name', 'uuid', 'version'])

export const getFormByUuid = (sql: Sql, uuid: string): FormRecord | undefined =>
  select<FormRecord>(sql, tables.Form, ['name', 'uuid', 'version', 'resources'], 'WHERE uuid = ?', [uuid])[0]
