import type { PostponedObject } from '../../localStore'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

export const postponeObject = (sql: Sql, object: PostponedObject): void => upsert(sql, tables.PostponedObject, object)

export const getPostponedObjects = (sql: Sql) =>
  select<PostponedObject>(sql, tables.PostponedObject, ['url', 'category', 'uuid'])

export const forgetPostponedObject = (sql: Sql, url: string): void =>
  sql.run('DELETE FROM postponed_object WHERE url = ?', [url])
