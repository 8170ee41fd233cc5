import { cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { conceptNamed } from '../../../../sandbox/server/hospital/dictionary'
import { ServicesContext } from '../../page/screen'
import type { ObservationRecord } from '../../records/encounter'
import { ConceptSet } from '../form/ConceptSet'
import type { ConceptSetForm } from '../form/conceptSetForm'
import { aFormPage, field, saved, toSave } from '../testForms'

afterEach(cleanup)

type Setting = Awaited<ReturnType<typeof aFormPage>>

const show = ({ page }: Setting, form: ConceptSetForm) =>
  render(
    <ServicesContext value={page}>
      <ConceptSet form={form} showTitle={false} />
    </ServicesContext>,
  )

async function draw(setting: Setting, name: string, members?: ObservationRecord[]) {
  const { form, root } = await setting.start(name, members && [saved(name, members)])
  show(setting, form)
  return root
}

/** The page has no texts here, so buttons go by their keys. */
const buttons = (name: string) => screen.queryAllByRole('button', { name })
const press = (name: string, index = 0) => userEvent.click(buttons(name).at(index) as HTMLElement)

it('says so when there is no such set, and when it has no field for a concept', async () => {
  const setting = await aFormPage()
  await draw(setting, 'Dental Chart')
  await draw(setting, 'Birth Attendant')
  expect(screen.getByText('Dental Chart concept not found.')).toBeTruthy()
  expect(screen.getByText("The concept data type 'Complex' is not supported yet.")).toBeTruthy()
})

it('only the last copy adds one, all but the first can go, and the button comes back with a removal', async () => {
  await draw(await aFormPage({ settings: { Weight: { allowAddMore: true } } }), 'Nutrition')
  const counts = () => ['OBS_ADD_ANOTHER_KEY', 'OBS_REMOVE_KEY'].map(name => buttons(name).length)
  await press('OBS_ADD_ANOTHER_KEY')
  await press('OBS_ADD_ANOTHER_KEY')
  expect(counts()).toEqual([1, 2])
  // By keyboard: two quick presses in one place are a double one.
  for (const _ of [1, 2]) fireEvent.click(buttons('OBS_REMOVE_KEY').at(-1) as HTMLElement)
  expect(counts()).toEqual([1, 0])
})

it.each([
  [{ dropdown: true }, 'option'],
  [{}, 'button'],
  [{ multiSelect: true }, 'button'],
])('with %j a saved answer that is no longer on offer is shown and kept', async (Posture, role) => {
  const root = await draw(await aFormPage({ settings: { Posture } }), 'Blood Pressure', [
    saved('Systolic Data', [saved('Systolic', 120)]),
    saved('Posture', 'Numb'),
  ])
  await screen.findByRole(role, { name: 'Lying' })
  expect(
    screen.getByRole(role, { name: 'Numb', ...(role === 'option' ? { selected: true } : { pressed: true }) }),
  ).toBeTruthy()
  expect(toSave(root)).toContain('Posture=Numb')
})

it("a field's own setting shows the abnormal button that its form hides", async () => {
  const settings = { Vitals: { hideAbnormalButton: true }, 'Systolic Data': { hideAbnormalButton: false } }
  await draw(await aFormPage({ settings }), 'Vitals')
  const shown = buttons('OBS_ABNORMAL_TRANSLATE_KEY').map(button => button.closest('.field')?.querySelector('label'))
  expect(shown.map(label => label?.textContent)).toEqual(['Systolic (mm Hg)'])
})

it('an amount without a unit stops the save, and is kept; a unit without an amount is no duration', async () => {
  const setting = await aFormPage()
  const { form, root } = await setting.start('Illness Data', [saved('Illness Data', [saved('Illness', 'Weak Heart')])])
  show(setting, form)
  const amount = () => screen.getByRole('textbox', { name: 'OBS_DURATION_KEY' }) as HTMLInputElement
  const check = () => setting.page.contextChangeHandler.execute()
  await userEvent.type(amount(), '3')
  expect([check(), screen.queryAllByText('OBS_DURATION_NEEDED_KEY').length]).toEqual([{ allow: false }, 1])
  cleanup()
  show(setting, form)
  expect(amount().value).toBe('3')
  await userEvent.selectOptions(screen.getByRole('combobox', { name: 'OBS_DURATION_UNIT_KEY' }), 'Hours')
  expect([check(), toSave(root)]).toEqual([{ allow: true }, 'Illness=Weak Heart, +Illness Duration=180'])
  await userEvent.clear(amount())
  expect([check(), toSave(root)]).toEqual([{ allow: true }, 'Illness=Weak Heart'])
  await userEvent.type(amount(), '2')
  expect([check(), toSave(root)]).toEqual([{ allow: true }, 'Illness=Weak Heart, +Illness Duration=120'])
})

it('leaving the button for notes runs the rule of its field again', async () => {
  const script = `conditions.rules = { 'Respiratory Rate': () => ({ error: 'Count for a whole minute' }) }`
  const setting = await aFormPage({ script })
  const warn = vi.spyOn(setting.page.messagingService, 'showMessage')
  await draw(setting, 'Vitals')
  expect(warn).toHaveBeenCalledTimes(1)
  buttons('OBS_NOTES_KEY')
    .find(button => button.closest('.field')?.textContent?.includes('Respiratory Rate'))
    ?.focus()
  await userEvent.tab()
  expect(warn).toHaveBeenCalledTimes(2)
})

it('a number that is erased and typed anew leaves the fields that depend on it, until it is left empty', async () => {
  const root = await draw(await aFormPage(), 'Vitals')
  const systolic = screen.getByRole('textbox', { name: /^Systolic/ })
  await userEvent.type(systolic, '120')
  await press('Lying')
  await userEvent.clear(systolic)
  await userEvent.type(systolic, '130')
  expect(toSave(root)).toContain('Posture=Lying')
  await userEvent.clear(systolic)
  // So it is while the page is put away: the focus comes back with it.
  fireEvent.blur(systolic)
  // What the rules bring up or hide must not move the button that is just being pressed.
  const user = userEvent.setup()
  await user.pointer({ keys: '[MouseLeft>]', target: document.body })
  expect(toSave(root)).toContain('Posture=Lying')
  await user.pointer('[/MouseLeft]')
  expect(toSave(root)).toBe('')
})

it('a first number shows at once what follows from it, and clears nothing before the field is left', async () => {
  const script = `
    const from = (name, least) => (_, values) =>
      ({ [values[name] < least ? 'disable' : 'enable']: ['Temperature Data'] })
    conditions.rules = { 'Pulse Data': from('Pulse', 10), 'Pain Score': from('Pain Score', 2) }`
  const root = await draw(await aFormPage({ script }), 'Vitals')
  const [pulse, temperature] = [/^Pulse/, /^Temperature/].map(name => screen.getByRole('textbox', { name }))
  await userEvent.type(temperature as HTMLElement, '37')
  for (const _ of [0, 1, 2]) await press('OBS_STEP_UP_KEY')
  await userEvent.type(pulse as HTMLElement, '8')
  expect([temperature?.matches(':disabled'), toSave(root)]).toEqual([true, expect.stringContaining('Temperature=37')])
  await userEvent.type(pulse as HTMLElement, '0')
  expect([temperature?.matches(':disabled'), toSave(root)]).toEqual([false, expect.stringContaining('Temperature=37')])
  // A step is a whole number, also where another one stood.
  await press('OBS_STEP_DOWN_KEY')
  expect(temperature?.matches(':disabled')).toBe(true)
  await press('OBS_STEP_UP_KEY')
  expect([temperature?.matches(':disabled'), toSave(root)]).toEqual([false, expect.stringContaining('Temperature=37')])
  await userEvent.type(pulse as HTMLElement, '{Backspace}')
  await userEvent.click(document.body)
  expect(toSave(root)).not.toContain('Temperature')
})

it('an answer that is searched anew leaves its duration, and the fields that depend on it', async () => {
  const script = `conditions.rules = {
    'Main Worry': (_, values) => ({ [values['Main Worry'] ? 'enable' : 'disable']: ['Daily Work'] })
  }`
  const illness = saved('Illness Data', [saved('Illness', 'Weak Heart'), saved('Illness Duration', 180)])
  const members = [illness, saved('Main Worry', 'Losing Work'), saved('Daily Work', 'Weaver')]
  const root = await draw(await aFormPage({ script }), 'Chronic Care Review', members)
  const search = (name: RegExp) => screen.getByRole('combobox', { name })
  for (const [field, name] of [
    [search(/^Illness$/), 'High Blood Pressure'],
    [search(/^Main Worry/), 'Cost of Medicines'],
  ] as const) {
    await userEvent.type(field, name)
    await userEvent.click(await screen.findByRole('option', { name }))
    await userEvent.tab()
  }
  expect(toSave(root)).toBe(
    'Illness Data[Illness=High Blood Pressure, Illness Duration=180], Main Worry=Cost of Medicines, Daily Work=Weaver',
  )
  await userEvent.clear(search(/^Illness$/))
  await userEvent.click(document.body)
  expect(toSave(root)).toContain('-Illness Duration')
})

it('a save waits for no field to be left: its rules hear of what stands there', async () => {
  const setting = await aFormPage()
  const root = await draw(setting, 'Vitals')
  const systolic = screen.getByRole('textbox', { name: /^Systolic/ })
  await userEvent.type(systolic, '120')
  await press('Lying')
  await userEvent.clear(systolic)
  setting.page.contextChangeHandler.execute()
  expect([toSave(root), field(root, 'Posture').disabled]).toEqual(['', true])
})

it('an answer that is typed before its list has come holds a save, also where its section is put away', async () => {
  const setting = await aFormPage()
  const { form, root } = await setting.start('Chronic Care Review')
  const goOn = setting.device.server.faults.hold('*concept*')
  show(setting, form)
  const check = () => setting.page.contextChangeHandler.execute()
  await userEvent.type(screen.getByRole('combobox', { name: /^New Symptoms/ }), 'fever{Tab}')
  expect(check()).toEqual({ allow: false })
  cleanup()
  expect(check()).toEqual({ allow: false })
  show(setting, form)
  goOn()
  await vi.waitFor(() => expect(check()).toEqual({ allow: true }))
  expect(toSave(root)).toContain('+New Symptoms=Fever')
})

it('an answer in a grid runs the rule of its question', async () => {
  const script = `conditions.rules = {
    'Left Foot': (_, values) => ({ [values['Left Foot'] ? 'disable' : 'enable']: ['Right Foot'] })
  }`
  const root = await draw(await aFormPage({ script, settings: { 'Foot Check': { grid: true } } }), 'Foot Check')
  await press('Numb')
  expect(field(root, 'Right Foot').disabled).toBe(true)
  // Else it would be the second press of a double one.
  fireEvent.input(document.body)
  await press('Numb')
  expect(field(root, 'Right Foot').disabled).toBe(false)
})

it('a form that is drawn gets its earlier values when somebody asks for those of its set', async () => {
  const setting = await aFormPage()
  const root = await draw(setting, 'Vitals')
  for (const name of ['Nutrition', 'Vitals']) setting.page.pageEvents.emit('event:showPrevious', name)
  await vi.waitFor(() => expect(field(root, 'Respiratory Rate').previous).toBeDefined())
  expect(setting.device.server.journal.requests.filter(({ path }) => path.endsWith('/observations'))).toHaveLength(1)
})

it('a deleted picture stays in sight, and can be restored', async () => {
  const root = await draw(await aFormPage(), 'Ulcer', [saved('Ulcer Picture', 'a b.png')])
  await press('OBS_DELETE_FILE_KEY')
  expect([toSave(root), screen.getByRole('img').getAttribute('src')]).toEqual([
    '-Ulcer Picture',
    '/document_images/a%20b_thumbnail.png',
  ])
  // Else it would be the second press of a double one.
  fireEvent.input(document.body)
  await press('OBS_RESTORE_FILE_KEY')
  expect(toSave(root)).toBe('Ulcer Picture=a b.png')
})

it('draws a description as markup, of which nothing runs', async () => {
  const setting = await aFormPage()
  const description =
    '<b>Barefoot</b><img src="x" onerror="steal()"><script>steal()</script><style>*{display:none}</style>'
  const results = [
    { ...conceptNamed('Nutrition'), setMembers: [{ ...conceptNamed('Weight'), descriptions: [{ description }] }] },
  ]
  setting.device.server.faults.add({ request: 'GET */concept', status: 200, body: { results } })
  await draw(setting, 'Nutrition')
  await press('OBS_DESCRIPTION_KEY')
  const note = screen.getByRole('note')
  expect((await within(note).findByText('Barefoot', {}, { timeout: 20_000 })).tagName).toBe('B')
  expect(note.innerHTML).not.toMatch(/steal|style/)
})
