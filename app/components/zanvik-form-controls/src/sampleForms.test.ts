// @vitest-environment node
import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { Scripts } from '../../../common/page/scripts/scripts'
import { Container } from './components/Container'
import type { FormDefinition } from './contracts'
import { answersOf } from './helpers/answers'
import { liveRecords } from './helpers/ControlRecordTreeMgr'
import { aHost } from './testForms'

const scripts = new Scripts()
await scripts.ready()

const forms = ['zanvik_config/openmrs/forms', 'sandbox/forms']
  .flatMap(folder => readdirSync(folder).map(name => `${folder}/${name}`))
  .filter(file => file.endsWith('.json') && readFileSync(file, 'utf8').includes('setHidden'))

it.each(forms)('%s saves nothing that an answer has hidden', file => {
  const metadata: FormDefinition = JSON.parse(readFileSync(file, 'utf8'))
  const container = new Container(aHost(scripts), { metadata, observations: [] })
  const { onValueChanged } = container.getState().form
  const fields = () => liveRecords(container.getState().data).filter(({ control }) => control?.type === 'obsControl')
  const hidden = () => fields().filter(record => record.hidden)
  const conditional = new Set(hidden().map(({ key }) => key))
  const filled = new Set<string>()
  for (const { key, control } of fields().filter(({ control }) =>
    control?.events?.onValueChange?.includes('setHidden'),
  )) {
    for (const answer of control ? [...answersOf(control), ...answersOf(control)] : []) {
      onValueChanged(key, { value: control?.options ? answer.value : answer })
      expect(hidden().flatMap(({ value }) => value.value ?? [])).toEqual([])
      for (const shown of fields().filter(record => conditional.has(record.key) && !record.hidden)) {
        onValueChanged(shown.key, { value: '10' })
        filled.add(shown.key)
      }
    }
  }
  expect(filled).toEqual(conditional)
})
