/*
 * Tests the form designer in the browser by dragging controls, reading back the written definition
 * and filling in the form. One test builds a form by hand, one sends the sample forms through the
 * designer twice, one gives it a wrong address and a lost network, and the last only searches the
 * built files. The definition shown in the designer's own dialog is the common measure: it is read
 * before and after an action and compared. Every test starts on a freshly loaded designer page, so
 * no layout passes from one to the next.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from '@playwright/test'
import type { FormDefinition, FormObservation } from '../app/components/zanvik-form-controls/src'
import { builtFolder } from './buildFirst'
import { press } from './roles'
import { expect, test } from './sandbox'

test.use({ viewport: { width: 1280, height: 2400 } })
test.beforeEach(({ page, sandbox }) => page.goto(`${sandbox.address}/sandbox-pages/designer/index.html`))

const canvas = (page: Page) => page.locator('.form-builder-canvas')
/**
 * Climbs from the caption to the nearest draggable ancestor, which is the control itself and not
 * the section or table around it.
 */
const placed = (page: Page, caption: string) =>
  canvas(page).getByText(caption, { exact: true }).locator('xpath=ancestor::*[@draggable][1]')
/**
 * Goes from the first grid straight down to its cells, so the cells of a section placed inside are
 * not counted along.
 */
const cellsOf = (box: Locator) => box.locator('.grid').first().locator('> * > .form-builder-column')
/** By an edge where no input or inner control lies. */
const move = (control: Locator, cell: Locator) =>
  control.dragTo(cell, { sourcePosition: { x: 6, y: 12 }, targetPosition: { x: 12, y: 3 } })
/**
 * The exact match matters, since "Obs" is also the beginning of "ObsGroup".
 */
const add = (page: Page, type: string, cell: Locator) =>
  move(page.locator('.palette').getByText(type, { exact: true }), cell)

/**
 * A new control is found by its placeholder text, so no other control of this type may still be
 * without a concept. Afterwards it stays selected, and its properties can be set directly.
 */
async function addBound(page: Page, concept: string, cell: Locator, type = 'Obs') {
  await add(page, type, cell)
  await page.getByText(`Select ${type} Source`).click()
  await page.locator('.properties').getByRole('combobox').fill(concept)
  await page.getByRole('option', { name: concept, exact: true }).click()
}

/**
 * The double click opens the caption for typing, and Enter keeps it. From then on the control is
 * found by its new caption alone.
 */
async function rename(page: Page, caption: string, text: string) {
  await canvas(page).getByText(caption, { exact: true }).dblclick()
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

/**
 * Closes the dialog again, so that the canvas can be used right after. Text that is not valid JSON
 * makes the test fail here.
 */
async function written(page: Page): Promise<FormDefinition> {
  await press(page, 'Definition')
  const text = await page.getByTestId('definition').innerText()
  await press(page, 'Close')
  return JSON.parse(text)
}

test('a form is laid out from the hospital’s concepts, rearranged, filled in, saved and reopened', async ({ page }) => {
  const row = (position: number) => cellsOf(canvas(page)).nth(position)
  for (const [position, type] of ['Label', 'Section', 'Table'].entries()) await add(page, type, row(position))
  await rename(page, 'Label', 'Ask in private')
  await rename(page, 'Section', 'Pregnancy')
  await rename(page, 'Column1', 'Today')
  // These are evaluated at each use, so they still find the right cells after the section has been
  // moved to another row.
  const [section, table] = [cellsOf(placed(page, 'Pregnancy')), cellsOf(placed(page, 'Table'))]
  await addBound(page, 'Weight', row(3))
  // Concerns the weight just added, which is still selected. This is what later forbids saving
  // without it.
  await page.getByLabel('Mandatory').check()
  await press(page, 'Editor')
  // Nobody types a height in this test, so the 150 found after reopening can only come from this
  // script.
  await page.getByLabel('Runs when the value changes').fill("form => form.get('Height').setValue(150)")
  await press(page, 'Keep')
  // Replaces the name but keeps the unit: the control is called "Mass (kg)" from here on.
  await rename(page, 'Weight (kg)', 'Mass')
  await addBound(page, 'Height', table.nth(1))
  await addBound(page, 'Vitals', row(4), 'ObsGroup')
  const others = [
    'Posture',
    'Iron Tablets Given',
    'History Notes',
    'Last Menstrual Period',
    'Next Antenatal Visit',
    'Ultrasound Picture',
    'Ultrasound Video',
    'Place of Delivery Planned',
    'Birth Attendant',
  ]
  for (const [position, concept] of others.entries()) await addBound(page, concept, section.nth(position))

  // The nine concepts fill cells 0 to 8, so this is cell 9, the first free one.
  await move(placed(page, 'Mass (kg)'), section.nth(others.length))
  // Cell 1 of the table already holds the height. The drop must be refused and the weight stay in
  // the section; cell 0 then takes it.
  await move(placed(page, 'Mass (kg)'), table.nth(1))
  await expect(placed(page, 'Pregnancy')).toContainText('Mass (kg)')
  await move(placed(page, 'Mass (kg)'), table.nth(0))
  // Row 3 has been free since the weight left it. The section then goes to row 5, behind the
  // vitals, with all that it contains.
  await move(placed(page, 'Iron Tablets Given'), row(3))
  await move(placed(page, 'Pregnancy'), row(5))

  // Cell 1 was left by the iron tablets. A control without a concept there must keep the form from
  // being filled in, until it is deleted again.
  await add(page, 'Obs', section.nth(1))
  await press(page, 'Fill in')
  await expect(page.getByRole('alert')).toContainText('A control has no concept yet')
  await placed(page, 'Select Obs Source').getByRole('button', { name: 'Delete' }).click()
  const { controls } = await written(page)
  // Written from top to bottom, with row 1 left out because the section has moved away. The
  // section holds eight controls, nine less the iron tablets; the table holds weight and height.
  expect(controls.map(({ label, value, controls }) => [label?.value ?? value, controls?.length])).toEqual([
    ['Ask in private', undefined],
    ['Table', 2],
    ['Iron Tablets Given', undefined],
    ['Vitals', expect.any(Number)],
    ['Pregnancy', others.length - 1],
  ])

  await press(page, 'Fill in')
  const form = page.locator('main').first()
  const field = (name: string) => form.getByLabel(name, { exact: true }).first()
  // "No" is an answer: it must be saved as false and not be taken for an empty field.
  await field('Iron Tablets Given').getByRole('button', { name: 'No' }).click()
  await press(page, 'Save')
  await expect(page.getByRole('alert')).toContainText('The form has errors')
  // Fills the mandatory field and at the same time sets off the script that writes the height.
  await field('Mass (kg)').fill('52.5')
  await field('Pulse (/min)').fill('72')
  await field('History Notes').fill('Feels well')
  await field('Last Menstrual Period').fill('2026-08-01')
  await field('Place of Delivery Planned').selectOption('OPD')
  await press(page, 'Save')
  await press(page, 'Close and reopen')
  await expect(field('Height (cm)')).toHaveValue('150')
  // Groups are replaced by their members, however deep they lie, so that a pulse inside the vitals
  // stands beside the single values.
  const leaves = (observations: readonly FormObservation[]): FormObservation[] =>
    observations.flatMap(one => (one.groupMembers ? leaves(one.groupMembers) : one))
  const saved = leaves(JSON.parse(await page.getByTestId('observations').innerText()))
  expect(saved.every(({ uuid }) => uuid)).toBe(true)
  // The comparison is exact: controls left empty must not yield an observation. The chosen place
  // is kept as a number and not as the word "OPD".
  expect(Object.fromEntries(saved.map(({ concept, value }) => [concept?.name, String(value)]))).toEqual({
    Weight: '52.5',
    Height: '150',
    'Iron Tablets Given': 'false',
    Pulse: '72',
    'History Notes': 'Feels well',
    'Last Menstrual Period': '2026-08-01',
    'Place of Delivery Planned': expect.stringMatching(/^\d+$/),
  })
  // Filling in works on the form without changing its layout, so the controls must equal those
  // read before.
  await press(page, 'Layout')
  expect((await written(page)).controls).toEqual(controls)
})

const FORMS = 'zanvik_config/openmrs/forms'
/**
 * Read when the tests are loaded. A form added to the folder is tested without any change here.
 */
const samples: FormDefinition[] = [
  'sandbox/forms/firstVisit.json',
  ...readdirSync(FORMS).map(file => join(FORMS, file)),
].map(file => JSON.parse(readFileSync(file, 'utf8')))

/** What must survive, in the order in which the canvas writes. */
const essence = (controls: FormDefinition['controls'] = []): object[] =>
  controls
    .toSorted((one, other) => Number(one.id) - Number(other.id))
    .map(({ id, type, properties, events, concept, label, value, controls: members }) => ({
      ...{
        id,
        type,
        properties,
        events,
        concept: concept?.uuid,
        caption: label?.value ?? value,
        members: essence(members),
      },
    }))

test('each sample form keeps every control, identifier, place and script, and is the same when written again', async ({
  page,
}) => {
  const firstWritten = []
  for (const sample of samples) {
    await press(page, 'Open')
    await press(page, `${sample.name} ${sample.version}`)
    const form = await written(page)
    expect([essence(form.controls), form.events], sample.name).toEqual([essence(sample.controls), sample.events])
    // The new name tells the second round apart from the first, in which the samples carried their
    // own names.
    firstWritten.push({ ...form, name: `${form.name} again` })
  }
  const results = firstWritten.map(form => ({ resources: [{ value: JSON.stringify(form) }] }))
  // Must be in place before the reload, so that the designer lists the forms just written instead
  // of the sandbox's.
  await page.route('**/v1/form', route => route.fulfill({ json: { results } }))
  await page.reload()
  for (const form of firstWritten) {
    await press(page, 'Open')
    await press(page, `${form.name} ${form.version}`)
    // Here the whole definition is compared and not just its essence: whatever the first writing
    // put in order, the second may not change again.
    expect(await written(page)).toEqual(form)
  }
})

test('a wrong list address is told, and without a network the search offers nothing and the layout stays', async ({
  page,
  sandbox,
}) => {
  await addBound(page, 'Birth Attendant', cellsOf(canvas(page)).first())
  await rename(page, 'Birth Attendant', 'Midwife')
  await page.getByLabel('URL').fill('/openmrs/ws/rest/v1/nobody')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('alert')).toContainText('Invalid Provider URL')
  sandbox.server.faults.add({ request: '*', cut: true })
  // The waiting starts before the input; otherwise the request could fail before anyone listens.
  // It is awaited before the text is read, so that "No Results Found" is the answer to the
  // failure.
  const failed = page.waitForEvent('requestfailed')
  await page.getByLabel('Concept', { exact: true }).first().fill('Weight')
  await failed
  await expect(page.getByText('No Results Found')).toBeVisible()
  await page.keyboard.press('Tab')
  // The caption and even the wrong address must still be there: a failed search may not cost the
  // user any work.
  expect((await written(page)).controls).toMatchObject([
    { label: { value: 'Midwife' }, properties: { URL: '/openmrs/ws/rest/v1/nobody' } },
  ])
})

test('no build of the app holds the designer views, and this page has them from the published library alone', () => {
  const holdsIt = (build: string) =>
    readdirSync(join(builtFolder(), build), { recursive: true, encoding: 'utf8' })
      .filter(file => /\.(js|css)$/.test(file))
      .some(file =>
        /remove-control-button|Select Obs Source/.test(readFileSync(join(builtFolder(), build, file), 'utf8')),
      )
  // The "forms" build has to be found as well. This shows that the pattern still matches the
  // library, without which the silence of the other four would prove nothing.
  expect(['device', 'browser', 'web', 'sandbox', 'forms'].filter(holdsIt)).toEqual(['forms'])
})
