import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { FormRecord } from '../../../app/common/records/metadata'
import { recordIn } from '../../../app/common/util/brokenFile'
import { uuidOf } from './seed'

/** The published forms, each with its definition as the text of its first resource. */
export function readForms(configuration: string): FormRecord[] {
  const folder = join(configuration, 'openmrs/forms')
  if (!existsSync(folder)) return []
  // Beside them lie notes, folders of old ones, and what an editor or the system hides.
  const files = readdirSync(folder).filter(name => /^[^.].*\.json$/.test(name))
  return files.map(file => {
    const definition = recordIn<{ name: string; version: string }>(
      readFileSync(join(folder, file), 'utf8'),
      `forms/${file}`,
    )
    const { name, version } = definition
    const resource = {
      uuid: uuidOf('form resource', file),
      name,
      dataType: 'org.openmrs.customdatatype.datatype.LongFreeTextDatatype',
    }
    return {
      uuid: uuidOf('form', file),
      name,
      version,
      published: true,
      resources: [{ ...resource, value: JSON.stringify(definition) }],
    }
  })
}
