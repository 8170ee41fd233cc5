import { expect, it } from 'vitest'
import { platforms } from '../../../../tests/device/testDevice'
import type { ObservationSource } from '../../domain/observationFilter'
import { aFormPage, answer, field, saved, toSave } from '../testForms'
import type { MultiSelectObservation } from '../tree/multiSelectObservation'
import type { ObservationNode } from '../tree/observationNode'
import { nodesBelow } from '../tree/treeNode'
import { ConceptSetForm } from './conceptSetForm'

const REVIEW = 'Chronic Care Review'
const RANGE = 'OBS_REFUSED_OUT_OF_RANGE_KEY'

it('puts its root in the place of the saved observation, once', async () => {
  const { start } = await aFormPage()
  const vitals = saved('Vitals', [])
  const list: ObservationSource[] = [saved('Nutrition', [saved('Weight', 50)]), vitals]
  const { root } = await start('Nutrition', list)
  const again = await start('Nutrition', list)
  const added = await start('Second Vitals', list)
  expect(again.root).toBe(root)
  expect(list).toEqual([root, vitals, added.root])
  expect(toSave(root)).toBe('Weight=50')
})

it.each([platforms[0], 'online' as const])(
  'on %s a set that does not exist is no failure, and stops no save',
  async platform => {
    const { start, errors, page } = await aFormPage({ platform })
    const { form } = await start('Dental Chart')
    expect([form.tree.state, errors(), page.contextChangeHandler.execute()]).toEqual(['empty', [], { allow: true }])
  },
)

it('tells of a tree that cannot be built, and leaves what was saved', async () => {
  const settings = { 'Illness Data': { autocomplete: true, codedConceptName: 'Cause', nonCodedConceptName: 'Other' } }
  const { start, errors } = await aFormPage({ settings })
  const earlier = saved(REVIEW, [saved('Daily Work', 'Weaver')])
  const list = [earlier]
  const { form } = await start(REVIEW, list)
  expect([form.tree.state, errors(), list]).toEqual(['failed', [expect.stringContaining("'Cause'")], [earlier]])
})

it('fills the empty fields of a new form with their defaults, and none that was cleared or saved empty', async () => {
  const defaults = {
    'Advice Topics': ['Exercise', 'Prayer', 'Diet'],
    'Left Foot': 'Numb',
    'Right Foot': 'Numb',
    'Main Worry': ['Losing Work'],
    'Tablets a Day': 0,
    Waist: 100,
  }
  const { start } = await aFormPage({ settings: { defaults } })
  const list: ObservationSource[] = []
  const { form, root } = await start(REVIEW, list)
  expect(toSave(root).split(', +')).toEqual([
    '+Waist Data[+Waist=100',
    'Waist Abnormal=true]',
    'Home Medicine[+Tablets a Day=0]',
    'Foot Check[+Left Foot=Numb',
    'Right Foot=Numb]',
    'Weeks to Next Review=4',
    'Advice Topics=Exercise',
    'Advice Topics=Diet',
  ])
  field(root, 'Left Foot').value = null
  for (const name of ['Exercise', 'Diet'])
    field<MultiSelectObservation>(root, 'Advice Topics').toggleSelection(answer(name))
  await form.open()
  await start(REVIEW, list)
  expect(toSave(root)).not.toMatch(/Left Foot|Advice/)
  const earlier = saved(REVIEW, [saved('Foot Check', [saved('Right Foot', 'Painful')])])
  expect(toSave((await start(REVIEW, [earlier])).root)).toBe('Foot Check[Right Foot=Painful]')
})

it.each(['Illness Control Data', 'Illness Data'])('%s takes its default as the answer of that name', async name => {
  const text = name === 'Illness Data' ? 'Weak Heart' : 'Well Controlled'
  const { start, page } = await aFormPage({ settings: { defaults: { [name]: text, 'Waist Data': 'Wide' } } })
  const { root } = await start(REVIEW)
  expect(field<ObservationNode>(root, name).primaryObs.value).toMatchObject({ uuid: answer(text).uuid })
  expect(page.messagingService.messages.error.map(({ value }) => value)).toEqual([
    expect.stringContaining('"Waist Data" can\'t begin with "Wide"'),
  ])
})

it('a duration that a form begins with is saved with what has lasted so long, and not without', async () => {
  const { start } = await aFormPage({ settings: { defaults: { 'Chief Complaint Duration': 1440 } } })
  const { root } = await start('History and Examination')
  expect(toSave(root)).toBe('')
  field(root, 'Chief Complaint Data').value = answer('Cough')
  expect(toSave(root)).toContain('+Chief Complaint=Cough, +Chief Complaint Duration=1440')
})

it('gives the focus to the first plain field among its own members', async () => {
  const { page, patient } = await aFormPage()
  const form = new ConceptSetForm(page, {
    conceptSetName: 'Vitals',
    observations: [],
    patient,
    conceptSetFocused: true,
  })
  await form.open()
  const focused =
    form.rootObservation && nodesBelow(form.rootObservation).filter(node => 'isFocused' in node && node.isFocused)
  expect(focused?.map(({ label }) => label)).toEqual(['Respiratory Rate'])
})

it.each<[string, Record<string, unknown>, boolean, unknown]>([
  ['Vitals', {}, true, null],
  ['Vitals', { 'Pain Score': 0 }, false, null],
  ['Vitals', { 'Pulse Data': 80 }, true, null],
  ['Vitals', { 'Pulse Data': '300.5' }, false, RANGE],
  ['Vitals', { 'Pulse Data': 80, 'Systolic Data': '120.5' }, false, 'OBS_REFUSED_DECIMAL_KEY'],
  ['Vitals', { 'Pulse Data': '8o' }, false, 'OBS_REFUSED_NOT_A_NUMBER_KEY'],
  [REVIEW, { 'Tablets a Day': 21 }, false, RANGE],
  [REVIEW, { 'Illness Data': 'Gout' }, false, null],
  [REVIEW, { 'Diagnosed In': 'Invalid Date' }, false, null],
  ['History and Examination', { 'Chief Complaint Data': { name: 'Fever' }, 'Allergies Known': false }, false, null],
])('%s with %j: allowed %s, message %j', async (name, values, allow, errorMessage) => {
  const { form, root } = await (await aFormPage()).start(name)
  for (const [fieldName, value] of Object.entries(values)) field(root, fieldName).value = value
  expect(form.validateObservationTree()).toEqual({ allow, errorMessage })
})

it('is not refused for a copy that was removed, and voids it if it was saved', async () => {
  const { start, page } = await aFormPage()
  const ulcer = (uuid: string, width: number) => ({ ...saved('Ulcer', [saved('Ulcer Width', width)]), uuid })
  const review = saved('Weeks to Next Review', 4)
  const { form, root } = await start(REVIEW, [saved(REVIEW, [ulcer('a', 1), ulcer('b', 2), review])])
  form.cloneNew(field(root, 'Ulcer', 1), root)
  expect(page.messagingService.messages.info.at(-1)?.value).toBe('A new Ulcer section has been added')
  for (const index of [1, 2]) field(root, 'Ulcer Width', index).value = 99
  expect(page.contextChangeHandler.execute()).toEqual({ allow: false, errorMessage: RANGE })
  for (const index of [2, 1]) form.removeClonedObs(field(root, 'Ulcer', index))
  expect(page.contextChangeHandler.execute()).toEqual({ allow: true })
  expect(toSave(root)).toBe('Ulcer[Ulcer Width=2], -Ulcer[-Ulcer Width], Weeks to Next Review=4')
})

it('finds the previous values of its fields, the newest first', async () => {
  const { start, device, patient } = await aFormPage()
  const { form, root } = await start('Vitals')
  await form.showPrevious()
  const earlier = (await device.openPage().observationsService.fetch(patient.uuid, ['Respiratory Rate'])).data
  const newestFirst = earlier.toSorted((a, b) => String(b.encounterDateTime).localeCompare(String(a.encounterDateTime)))
  expect(earlier.length).toBeGreaterThan(1)
  expect(field(root, 'Respiratory Rate').previous).toEqual(
    newestFirst.map(({ value, observationDateTime: date }) => ({ value, date })),
  )
})

it('takes an upload only when the server says where it keeps the file', async () => {
  const { start, device } = await aFormPage()
  const { form, root } = await start('History and Examination')
  const picture = field(root, 'Consultation Picture')
  const upload = () => form.upload(picture, new File(['rash'], 'rash.png', { type: 'image/png' }))
  await upload()
  const path = picture.value
  expect(path).toMatch(/-file-.*\.png$/)
  device.server.faults.add({ request: '*uploadDocument', status: 200, body: {} })
  await expect(upload()).rejects.toThrow()
  expect(picture.value).toBe(path)
})
