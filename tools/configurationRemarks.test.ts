// @vitest-environment node
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { configurationRemarks } from './configurationRemarks'

it('names what stands twice in a record, files that nothing reads and forms of another name, and nothing else', () => {
  const folder = mkdtempSync(join(tmpdir(), 'zanvik-remarks-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  cpSync('zanvik_config', folder, { recursive: true })
  expect([configurationRemarks(folder), configurationRemarks('health_post_config')]).toEqual([[], []])

  const write = (path: string, text: string) => writeFileSync(join(folder, path), text)
  const section = '{ "title": "\\"Old\\": {", "title": "New" }'
  write('openmrs/apps/clinical/visit.json', `{ "one": { "sections": [{}, ${section}] }, "two": {}, "one": {} }`)
  write('openmrs/apps/clinical/formCondition.js', '')
  write('openmrs/i18n/clinical/local_en.json', '{}')
  write('openmrs/apps/registration/registrationCardLayout/old.css', '')
  write('override/openmrs/apps/clinical/visit.json', '{}')
  write('openmrs/apps/clinical/medication.json', '{ "broken": ')
  write('openmrs/forms/Mother_1.json', '{ "name": "New form", "version": "1", "controls": [] }')
  expect(configurationRemarks(folder)).toEqual([
    'Nothing reads openmrs/apps/clinical/formCondition.js.',
    'Nothing reads openmrs/apps/registration/registrationCardLayout/old.css.',
    'Nothing reads openmrs/i18n/clinical/local_en.json.',
    'Nothing reads override/openmrs/apps/clinical/visit.json.',
    'The form in forms/Mother_1.json is called "New form", version 1.',
    '"one.sections.title" stands twice in apps/clinical/visit.json: only the last one counts.',
    '"one" stands twice in apps/clinical/visit.json: only the last one counts.',
  ])
})
