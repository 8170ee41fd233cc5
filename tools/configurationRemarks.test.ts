// @vitest-environment node
import { cpSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { configurationRemarks, newRemarks } from './configurationRemarks'

/**
 * Each test spoils a throwaway copy of a working configuration and compares the whole list of
 * remarks, so one too many fails as well as one too few. `write` takes paths from the copy's root,
 * and its folder must exist already.
 */
function aConfiguration() {
  const folder = mkdtempSync(join(tmpdir(), 'zanvik-remarks-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  cpSync('zanvik_config', folder, { recursive: true })
  return { folder, write: (path: string, text: string) => writeFileSync(join(folder, path), text) }
}

it('names what stands twice in a record, files that nothing reads and forms of another name, and nothing else', () => {
  const { folder, write } = aConfiguration()
  // Without this empty start, the remarks below could come from the copied files instead of from
  // what is written here.
  expect([configurationRemarks(folder), configurationRemarks('health_post_config')]).toEqual([[], []])

  // The first title holds quotes, a colon and a brace. They must count as text, or the nesting and
  // the names after it would go wrong.
  const section = '{ "title": "\\"Old\\": {", "title": "New" }'
  write('openmrs/apps/clinical/visit.json', `{ "one": { "sections": [{}, ${section}] }, "two": {}, "one": {} }`)
  write('openmrs/apps/clinical/formCondition.js', '')
  write('openmrs/i18n/clinical/local_en.json', '{}')
  write('openmrs/apps/registration/registrationCardLayout/old.css', '')
  write('override/openmrs/apps/clinical/visit.json', '{}')
  // Broken JSON adds no remark, and the other files are still judged.
  write('openmrs/apps/clinical/medication.json', '{ "broken": ')
  // By its content this form belongs in `forms/New_form_1.json`.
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

it('names settings that only another file has a use for, and leaves names that are free', () => {
  const { folder, write } = aConfiguration()
  // `own` is known to no file, so it passes as a free name. `conceptSetUI` has its effect in the
  // registration's `app.json` and is remarked on only in `medication.json`.
  const config = { patientContext: {}, conceptSetUI: {}, schedulerInterval: 1, own: {} }
  write('override/openmrs/apps/registration/app.json', JSON.stringify({ config }))
  write('openmrs/apps/clinical/medication.json', '{ "conceptSetUI": {}, "commonConfig": {}, "own": {} }')
  // `visit.json` has no list of known settings, so even a name that is known elsewhere is free
  // here.
  write('openmrs/apps/clinical/visit.json', '{ "patientContext": {} }')
  expect(configurationRemarks(folder)).toEqual([
    '"conceptSetUI" has no effect in apps/clinical/medication.json, only in apps/registration/app.json and apps/clinical/app.json.',
    '"patientContext" has no effect in apps/registration/app.json, only in apps/clinical/app.json.',
    '"schedulerInterval" has no effect in apps/registration/app.json, only in apps/home/offline-config.json.',
  ])
})

it('tells of each remark once, also after another folder has taken the place of the first', () => {
  const { folder, write } = aConfiguration()
  write('openmrs/apps/clinical/old.js', '')
  // This link leads nowhere, so asking for its state would throw. Names that begin with a dot are
  // left out before that.
  symlinkSync('an editor at work', join(folder, 'openmrs/apps/clinical/.#app.json'))
  const remarks = newRemarks(folder)
  // The file was there before `newRemarks` noted the state, so the first call finds nothing
  // changing and judges at once. The second finds the state already judged.
  expect([remarks(), remarks()]).toEqual([['Nothing reads openmrs/apps/clinical/old.js.'], []])
  rmSync(folder, { recursive: true })
  expect(remarks()).toEqual([])
  cpSync('zanvik_config', folder, { recursive: true })
  write('openmrs/apps/clinical/new.js', '')
  // The first call sees the folder changed and waits, the second finds it at rest and judges it,
  // and the third has nothing new to tell.
  expect([remarks(), remarks(), remarks()]).toEqual([[], ['Nothing reads openmrs/apps/clinical/new.js.'], []])
})
