import { expect, it } from 'vitest'
import { platforms } from '../../../../tests/device/testDevice'
import type { ConceptSetForm } from '../form/conceptSetForm'
import { aFormPage, answer, field, saved, toSave } from '../testForms'
import type { MultiSelectObservation } from '../tree/multiSelectObservation'
import type { ObservationRow, TabularObservations } from '../tree/tabularObservations'
import { type ConceptSetTreeNode, membersOf, nodesBelow, type SavedNode } from '../tree/treeNode'

const REVIEW = 'Chronic Care Review'

/** As a person does it: the value, then the rule. */
function enter(form: ConceptSetForm, name: string, value: unknown, index = 0) {
  const root = form.rootObservation as SavedNode
  const node = field(root, name, index)
  node.value = value
  const parent = [root, ...nodesBelow(root)].find(each => membersOf(each).includes(node))
  form.observationUpdated(node, parent as ConceptSetTreeNode)
}

const withRules = (rules: string) =>
  aFormPage({ script: `conditions.rules = { ${rules} }`, settings: { defaults: {}, 'Weeks to Next Review': {} } })

it.each([...platforms, 'online' as const])(
  'on %s the sample rules fit all templates, and tie the posture to a pressure',
  async platform => {
    const { start, errors, device } = await aFormPage({ platform })
    if (platform !== 'online') device.loseServer()
    for (const { name } of answer('All Observation Templates').setMembers ?? []) await start(name.name)
    const { form, root } = await start('Vitals')
    const posture = field(root, 'Posture')
    expect([errors(), posture.disabled, toSave(root)]).toEqual([[], true, ''])
    enter(form, 'Systolic Data', '120')
    Object.assign(posture, { value: answer('Lying'), comment: 'Dizzy' })
    expect(posture.disabled).toBe(false)
    enter(form, 'Systolic Data', '')
    expect([posture.disabled, posture.comment, toSave(root)]).toEqual([true, null, ''])
  },
)

it('an override takes the place of a rule, or takes it away, also under a name with dots', async () => {
  const script = `conditions.rules = { 'Dr. A': () => 1, B: () => 2, C: (a, b) => a + b }
    conditions.rulesOverride = { 'Dr. A': () => 'over', B: null }`
  const { formConditions } = (await aFormPage({ script })).page
  await formConditions.load()
  expect([formConditions.run('Dr. A'), formConditions.has('B'), formConditions.run('C', 1, 2)]).toEqual([
    'over',
    false,
    3,
  ])
})

it('a missing or broken script leaves no rules, and one that did not come is asked for again', async () => {
  const missing = await aFormPage()
  missing.device.server.faults.add({ request: '*formConditions.js', cut: true, times: 1 })
  missing.device.server.faults.add({ request: '*formConditions.js', status: 404 })
  const { form } = await missing.start('Vitals')
  expect(form.tree.state).toBe('needsServer')
  await form.open()
  expect([form.tree.state, missing.errors()]).toEqual(['shown', []])
  const broken = await aFormPage({ script: 'conditions.rules = {' })
  expect((await broken.start('Vitals')).form.tree.state).toBe('shown')
  expect(broken.errors()).toEqual([expect.stringContaining('SyntaxError')])
})

it('a rule sees numbers, the names of answers and the patient, and nothing that was removed', async () => {
  const { start, errors } = await withRules(`'Daily Work': (form, v, patient) => v['Daily Work'] && ({
    error: JSON.stringify([form, patient.gender, v.Waist, v['Illness Data'], v['Advice Topics'], v['New Symptoms'], v['Ulcer Width']]) })`)
  const { form, root } = await start(REVIEW, [saved(REVIEW, [saved('Advice Topics', 'Exercise')])])
  enter(form, 'Waist Data', '80')
  enter(form, 'Illness Data', answer('Sugar Disease'))
  enter(form, 'Ulcer Width', '1')
  for (const name of ['Exercise', 'Diet'])
    field<MultiSelectObservation>(root, 'Advice Topics').toggleSelection(answer(name))
  form.cloneNew(field(root, 'Ulcer'), root)
  enter(form, 'Ulcer Width', '2', 1)
  form.removeClonedObs(field(root, 'Ulcer', 1))
  enter(form, 'Daily Work', 'Weaver')
  expect(errors().map(text => JSON.parse(text))).toEqual([[REVIEW, 'F', 80, 'Sugar Disease', ['Diet'], [], 1]])
})

it('hiding clears all that would be saved unseen, or refuse the save: 0, no, answers, half a number, rows added since', async () => {
  const hidden = "['Home Medicine', 'Ulcer', 'Illness Data']"
  const { start } = await withRules(
    `'Daily Work': (_, v) => v['Daily Work'] ? { hide: ${hidden} } : { show: ${hidden} }`,
  )
  const ulcer = saved('Ulcer', [saved('Ulcer Width', 0), saved('Ulcer Infected', false), saved('Ulcer Signs', 'Pus')])
  const { form, root } = await start(REVIEW, [
    saved(REVIEW, [ulcer, saved('Illness Data', [saved('Illness', 'Weak Heart')])]),
  ])
  const table = field<TabularObservations>(root, 'Home Medicine')
  form.addRow(table, table.rows[0] as ObservationRow)
  enter(form, 'Tablets a Day', 0, 1)
  enter(form, 'Tablets a Day', '8-')
  enter(form, 'Daily Work', 'Weaver')
  expect(form.validateObservationTree().allow).toBe(true)
  expect(toSave(root)).toBe(
    '-Illness Data[-Illness], +Daily Work=Weaver, -Ulcer[-Ulcer Width, -Ulcer Infected, -Ulcer Signs]',
  )
  enter(form, 'Daily Work', '')
  expect([table.hide, field(root, 'Tablets a Day', 1).disabled, field(root, 'Illness Data').value]).toEqual([
    false,
    false,
    undefined,
  ])
})

it('a rule inside a copy or a row keeps to it, and runs for a new one', async () => {
  const { start } = await withRules(`
    'Ulcer Infected': (_, v) => ({ [v['Ulcer Infected'] ? 'show' : 'hide']: ['Ulcer Signs'] }),
    'Taken Regularly': (_, v) => ({ [v['Taken Regularly'] ? 'enable' : 'disable']: ['Tablets a Day'] })`)
  const { form, root } = await start(REVIEW)
  enter(form, 'Ulcer Infected', true)
  enter(form, 'Taken Regularly', true)
  form.cloneNew(field(root, 'Ulcer'), root)
  const table = field<TabularObservations>(root, 'Home Medicine')
  form.addRow(table, table.rows[0] as ObservationRow)
  expect([0, 1].map(index => field(root, 'Ulcer Signs', index).hide)).toEqual([false, true])
  expect([0, 1].map(index => field(root, 'Tablets a Day', index).disabled)).toEqual([false, true])
})

it('clearing runs the rules of what was cleared; a circle ends; a missing field is named', async () => {
  const { start, errors } = await withRules(`
    Height: (_, v) => ({ [v.Height ? 'enable' : 'disable']: ['Waist', 'Weight'] }),
    Weight: (_, v) => v.Weight ? { enable: ['BMI', 'Height'] } : { disable: ['BMI'] }`)
  const { form, root } = await start('Nutrition')
  for (const name of ['Height', 'Weight', 'BMI']) enter(form, name, 60)
  expect(toSave(root)).toBe('+Height=60, +Weight=60, +BMI=60')
  enter(form, 'Height', '')
  expect([toSave(root), errors()]).toEqual([
    '',
    [expect.stringContaining('No element found with name : Waist, in clinical/formConditions.js: rules.')],
  ])
})

it("a rule's error refuses the form until the rule no longer objects, wherever that was put right", async () => {
  const { start, errors } = await withRules("Weight: (_, v) => v.Weight > v.Height ? { error: 'Swapped?' } : {}")
  const { form } = await start('Nutrition')
  enter(form, 'Height', '60')
  enter(form, 'Weight', '160')
  expect([errors(), form.validateObservationTree().allow]).toEqual([['Swapped?'], false])
  enter(form, 'Height', '150')
  expect([errors(), form.validateObservationTree().allow]).toEqual([['Swapped?'], false])
  enter(form, 'Height', '170')
  expect([errors(), form.validateObservationTree().allow]).toEqual([[], true])
})

it.each([
  ['the name of its group', 'Ulcer Width', 30, "(form, v) => form === 'Ulcer' && v['Ulcer Width'] > 20"],
  ['a question that shows it', 'Daily Work', 'Weaver', "(_, v) => v['Daily Work'] && !v['Ulcer Width']"],
])(
  'what the rule of a field in a group says by %s refuses the form until it is put right',
  async (_, name, value, rule) => {
    const { start, errors } = await withRules(`
    'Daily Work': (_, v) => v['Daily Work'] ? { show: ['Ulcer Width'] } : {},
    'Ulcer Width': (...given) => (${rule})(...given) ? { error: 'How wide?' } : {}`)
    const { form } = await start(REVIEW)
    enter(form, name, value)
    expect([errors(), form.validateObservationTree().allow]).toEqual([['How wide?'], false])
    enter(form, 'Ulcer Width', 5)
    expect([errors(), form.validateObservationTree().allow]).toEqual([[], true])
  },
)

it('what a rule objects to in a copy or a row is no longer shown once that is removed', async () => {
  const { start, errors } = await withRules(`
    'Ulcer Width': (_, v) => v['Ulcer Width'] > 20 ? { error: 'So wide?' } : {},
    'Tablets a Day': (_, v) => v['Tablets a Day'] > 20 ? { error: 'So many?' } : {}`)
  const { form, root } = await start(REVIEW)
  form.cloneNew(field(root, 'Ulcer'), root)
  enter(form, 'Ulcer Width', '30', 1)
  enter(form, 'Tablets a Day', '30')
  expect(errors()).toEqual(['So wide?', 'So many?'])
  form.removeClonedObs(field(root, 'Ulcer', 1))
  expect(errors()).toEqual(['So many?'])
  const table = field<TabularObservations>(root, 'Home Medicine')
  form.removeRow(table, table.rows[0] as ObservationRow)
  expect(errors()).toEqual([])
})

it('a rule that fails is told of, and leaves the form and what was typed', async () => {
  const { start, errors } = await withRules("Height: () => { throw new Error('Out of order') }")
  const { form, root } = await start('Nutrition')
  expect(errors()).toEqual(['Error: Out of order, in clinical/formConditions.js'])
  expect(() => enter(form, 'Height', 170)).toThrow('Out of order')
  expect(toSave(root)).toBe('+Height=170')
})

it.each([
  ['Systolic', 'Diastolic'],
  ['Systolic Data', 'Diastolic Data'],
])('a value with companions is known to rules as %s', async (systolic, diastolic) => {
  const { start, errors } = await withRules(`'${systolic}': (_, v) => v.Systolic > 200
    ? { error: 'So high?', disable: ['${diastolic}'] } : { enable: ['${diastolic}'] }`)
  const { form, root } = await start('Vitals')
  const [own, other] = ['Systolic Data', 'Diastolic Data'].map(name => field(root, name))
  enter(form, 'Systolic Data', '210')
  expect([errors(), own?.error, other?.disabled]).toEqual([['So high?'], 'So high?', true])
  enter(form, 'Systolic Data', '110')
  expect([own?.error, other?.disabled]).toEqual([undefined, false])
})
