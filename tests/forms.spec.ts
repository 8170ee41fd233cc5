/*
 * Fills in sample forms on the sandbox's form page and compares what a save would send with lists
 * of short text lines. Before each test the page gets the observations of an earlier visit and
 * opens the first form on them, so the lists show what became of saved entries as well as what is
 * new. `sent` reads the observations as JSON from the page, and `lines` turns each, with its group
 * members, into one line. `expectStable` then saves and reopens to prove that a second round
 * changes nothing. The tablet tests add touch, uploads and layout.
 */
import type { Page } from '@playwright/test'
import type { FormObservation } from '../app/components/zanvik-form-controls/src'
import { group } from './roles'
import { expect, test } from './sandbox'

const pixel = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=='
/**
 * The touch test expects a naturalWidth of 1 once this is uploaded, so another picture in its
 * place must also be one pixel wide.
 */
const picture = { name: 'arm.png', mimeType: 'image/png', buffer: Buffer.from(pixel, 'base64') }

/**
 * `given` comes last and can replace what is derived from the place: the second answer at 7-0
 * needs a uuid of its own, or it would share "saved 7-0" with the first.
 */
const saved = (at: string, value?: unknown, given: FormObservation = {}): FormObservation => ({
  uuid: `saved ${at}`,
  formNamespace: 'Zanvik',
  formFieldPath: `First visit.1/${at}`,
  concept: { uuid: 'as the server tells it' },
  value,
  ...given,
})
/**
 * In the compared lines `displayString` stands in for the name where there is one.
 */
interface Answer {
  readonly name: string
  readonly displayString?: string
}
const answer = (name: string) => ({ uuid: `answer-${name.toLowerCase()}`, name })

/** What an earlier visit left. */
const earlier = [
  saved('2-0', 'Cough since a week'),
  saved('2-1', 'Night sweats', { comment: 'every night' }),
  saved('6-0', 72),
  saved('7-0', answer('Fever')),
  saved('7-0', answer('Cough'), { uuid: 'saved 7-0 cough' }),
  saved('18-0', undefined, { groupMembers: [saved('18-0/19-0', 120), saved('18-0/20-0', 80)] }),
  saved('18-1', undefined, { groupMembers: [saved('18-1/19-0', 150)] }),
  saved('22-0/23-0', 'Left arm'),
  saved('31-0', 3),
]

/** Of these fields, the names that hint or notes lie over. */
function namesBelowMarks(fields: Element[]): string[] {
  // This has to stay inside the function: `evaluateAll` runs it in the browser, where the
  // constants of this module don't exist.
  const MARKS = '.form-builder-tooltip-trigger, .form-builder-comment-toggle'
  return fields.flatMap(field => {
    // An inline label that wraps has one box for each of its lines. A single box around them all
    // would also cover the empty end of a short line and report marks that lie clear of the words.
    const lines = [...(field.querySelector('label')?.getClientRects() ?? [])]
    const marks = [...field.querySelectorAll(MARKS)].map(mark => mark.getBoundingClientRect())
    // Only the upper half of a mark counts against a line that begins below its top. With a mark
    // from 100 to 120, a name starting at 105 is reported, one starting at 112 is not. Sideways,
    // any overlap counts.
    const liesOver = ({ left, right, top, height }: DOMRect) =>
      lines.some(line => line.left < right && line.right > left && line.top < top + height / 2 && line.bottom > top)
    return marks.some(liesOver) ? [field.textContent] : []
  })
}

// The saved observations must be filled in before the form is opened, which is when the tests
// expect them to be taken up.
test.beforeEach(async ({ page, sandbox }) => {
  await page.goto(`${sandbox.address}/sandbox-pages/forms/index.html`)
  await page.getByLabel('Saved observations').fill(JSON.stringify(earlier))
  await page.getByRole('button', { name: 'First visit 1' }).click()
})

/**
 * `typeof null` is 'object' too, so null needs its own check before a name is read from it.
 */
const isAnswer = (value: unknown): value is Answer => typeof value === 'object' && value !== null

/** The server makes up the names of stored files. */
const text = (value: unknown) =>
  isAnswer(value) ? (value.displayString ?? value.name) : value?.toString().replace(/^100\/.*\./, '100/….')

/** One line for an observation and each of its members: where it stands, what it says, and which saved one it is. */
const lines = ({
  formFieldPath,
  uuid,
  value,
  voided,
  comment,
  interpretation,
  groupMembers,
}: FormObservation): string[] => [
  [
    formFieldPath?.replace('First visit.1/', ''),
    text(value),
    comment && `(${comment})`,
    interpretation,
    voided && 'voided',
    uuid && `= ${uuid}`,
  ]
    .filter(part => part !== undefined && part !== null && part !== false)
    .join(' '),
  ...(groupMembers ?? []).flatMap(lines),
]

/** What a save would send now. */
const sent = async (page: Page): Promise<string[]> =>
  (JSON.parse(await page.getByTestId('observations').innerText()) as FormObservation[]).flatMap(lines)

/** Nothing is lost, doubled or changed by saving a form and opening it again. */
async function expectStable(page: Page) {
  // Cuts "6-0 72 = saved 6-0" down to "6-0 72", so that a new entry still matches after a save has
  // given it a uuid.
  const withoutUuid = (line: string) => line.split(' = ')[0]
  // Voided observations are expected to be gone after the save, so they are left out here and
  // would show up as a difference below.
  const kept = (await sent(page)).filter(line => !line.includes('voided'))
  await page.getByRole('button', { name: 'Save' }).click()
  const first = await sent(page)
  expect(first.map(withoutUuid).sort()).toEqual(kept.map(withoutUuid).sort())
  // Sorted lines without uuids prove that no value was lost or doubled. This adds that entries
  // which already had a uuid keep it, instead of being stored anew.
  expect(first).toEqual(expect.arrayContaining(kept.filter(line => line.includes(' = '))))
  await page.getByRole('button', { name: 'Close and reopen' }).click()
  await page.getByRole('button', { name: 'Save' }).click()
  // By now everything has a uuid, so the comparison is strict, including the order.
  expect(await sent(page)).toEqual(first)
}

test('a form is filled in by keyboard', async ({ page }) => {
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  await expect(group(page, 'Pregnancy')).toBeHidden()
  await page.getByLabel('Height').focus()
  await page.keyboard.type('170')
  await press('Tab')
  await page.keyboard.type('65.5')
  // 65.5 / (1.70 × 1.70) = 22.66, shown with one decimal.
  await expect(page.getByLabel('Body mass index')).toHaveValue('22.7')

  // The hint of the pulse comes first, then its field, which is selected.
  await press('Tab', 'Tab', 'Tab')
  await page.keyboard.type('112')
  await expect(page.getByLabel('Pulse')).toHaveAccessibleDescription('Higher than usual')
  await expect(group(page, 'Symptoms').getByRole('button', { pressed: true })).toHaveText(['Fever', 'Cough'])
  await press('Tab', 'Tab', 'Enter', 'Tab')
  await page.keyboard.type('after a walk')

  // Fever is taken back, headache is added.
  await press('Tab', 'Space', 'Tab', 'Tab', 'Space')
  await page.getByRole('combobox', { name: 'Allergies' }).focus()
  await page.keyboard.type('peni')
  await press('Enter')
  await page.keyboard.type('lat')
  await press('Enter')
  await page.getByRole('combobox', { name: 'Main diagnosis' }).focus()
  await page.keyboard.type('ma')
  await press('ArrowDown', 'Enter')
  await group(page, 'Pregnant').getByRole('button', { name: 'Yes' }).press('Space')
  await page.getByLabel('Weeks of pregnancy').focus()
  await page.keyboard.type('24')
  await page.getByRole('button', { name: 'Remove', exact: true }).first().press('Enter')

  // New entries have no uuid yet. A saved one that is changed keeps its uuid, as the pulse does
  // from 72 to 112, and one that is taken back is still listed, as voided and without its value:
  // Fever at 7-0 and the removed complaint at 2-1, which keeps its comment.
  expect(await sent(page)).toEqual([
    '2-0 Cough since a week = saved 2-0',
    '2-1 (every night) voided = saved 2-1',
    '3-0 170',
    '4-0 65.5',
    '5-0 22.7',
    '6-0 112 (after a walk) ABNORMAL = saved 6-0',
    '7-0 Cough = saved 7-0 cough',
    '7-0 Headache',
    '7-0 voided = saved 7-0',
    '10-0 Penicillin',
    '10-0 Latex',
    '11-0 Malnutrition',
    '14-0 true',
    '16-0 24',
    '18-0 = saved 18-0',
    '18-0/19-0 120 = saved 18-0/19-0',
    '18-0/20-0 80 = saved 18-0/20-0',
    '18-1 = saved 18-1',
    '18-1/19-0 150 = saved 18-1/19-0',
    '22-0/23-0 Left arm = saved 22-0/23-0',
    '31-0 3 = saved 31-0',
  ])
  await expectStable(page)
})

test('a number stays as it is typed, and what never became one is pointed out', async ({ page }) => {
  const weight = page.getByLabel('Weight')
  // Typed key by key, because the states on the way are the risk: "-" is no number yet, and "-1.0"
  // turned into a number and back would become "-1" before the 5 arrives.
  await weight.pressSequentially('-1.05')
  await expect(weight).toHaveValue('-1.05')
  // The comma makes it "-1.05,", which is no number. Emptying the field must take the message away
  // again.
  await weight.pressSequentially(',')
  await expect(page.getByTestId('errors')).toContainText('Not a number')
  await expect(page.getByText('Not a number', { exact: true })).toBeVisible()
  await weight.press('ControlOrMeta+a')
  await weight.press('Backspace')
  await weight.blur()
  await expect(page.getByText('Not a number', { exact: true })).toBeHidden()
})

test('a form of the hospital computes, and opens and closes its sections', async ({ page }) => {
  await page.getByRole('button', { name: 'Triage 2' }).click()
  // 80 / (1.6 × 1.6) = 31.25, which the form has to call Obese by itself, in a field that can't be
  // typed in.
  await page.getByLabel('Height (cm)').fill('160')
  await page.getByLabel('Weight (kg)').fill('80')
  await expect(page.getByLabel('BMI Status')).toHaveValue('Obese')
  await expect(page.getByLabel('BMI Status')).toBeDisabled()
  await page.getByRole('button', { name: 'Close all' }).click()
  await expect(page.getByLabel('BMI Status')).toBeHidden()
  await page.getByRole('button', { name: 'Height and weight' }).click()
  await expect(page.getByLabel('Weight (kg)')).toBeVisible()
  // Opening one section after "Close all" must leave the others closed.
  await expect(page.getByLabel('Systolic')).toBeHidden()
})

test.describe('on a tablet', () => {
  test.use({ viewport: { width: 800, height: 1280 }, hasTouch: true })

  test('a long link makes no page wider', async ({ page }) => {
    // A run of 120 letters offers no place to break the line, so it would push the page wider
    // unless the styles force a break. It is tried both as a value and as a label.
    const link = `https://clinic.example/${'a'.repeat(120)}`
    await page.getByLabel('Complaint').first().fill(link)
    await page.getByText('Ask first').evaluate((label, text) => void label.replaceChildren(text), link)
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(800)
  })

  test('fields beside each other fit, and hint and notes are clear of their names', async ({ page }) => {
    const at = (row: number, column: number) => ({ location: { row, column } })
    // Notes are switched on for each field and each concept has a description, so hint and note
    // marks compete with the name for room.
    const field = (datatype: string, column: number, properties: object = at(0, column)) => ({
      ...{ id: `${datatype} ${column}`, type: 'obsControl', label: { value: datatype }, units: 'mm Hg' },
      concept: { name: datatype, uuid: datatype, datatype, description: { value: 'After ten minutes of rest' } },
      properties: { ...properties, notes: true },
    })
    const table = { id: '1', type: 'table', label: { value: 'Eyes' }, columnHeaders: [], properties: at(0, 0) }
    const beside = [2, 3].map(column => field('Numeric', column, { ...at(1, column), sameLine: true }))
    const controls = [{ ...table, controls: [field('Datetime', 0), field('Text', 1)] }, ...beside]
    await page.getByLabel('Definition').fill(JSON.stringify({ name: 'Eyes', version: '1', controls }))
    await page.getByRole('button', { name: 'Open the form' }).click()
    await expect(page.getByLabel('Numeric')).toHaveCount(2)
    // The narrow width is half the tablet's. A `scrollWidth` above the viewport's width would mean
    // that something sticks out sideways.
    for (const width of [400, 800]) {
      await page.setViewportSize({ width, height: 800 })
      expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width)
      expect(await page.locator('.form-field-wrap').evaluateAll(namesBelowMarks)).toEqual([])
    }
  })

  test('a form is filled in by touch, with pictures, and without a network for a while', async ({ page, context }) => {
    const choosePicture = async () => {
      // Not awaited here: the wait has to begin before the tap that opens the chooser, and
      // awaiting it at once would never get to that tap.
      const chooser = page.waitForEvent('filechooser')
      await group(page, 'Wound').getByText('Upload a picture or PDF').filter({ visible: true }).tap()
      await (await chooser).setFiles(picture)
    }
    await expect(page.getByLabel('Referred to').locator(':checked')).toHaveText('Ward 7')
    await page.getByRole('button', { name: 'Remove' }).last().tap()
    // The group removed just before was 18-1. The new one becomes 18-2, as the number of a voided
    // group isn't given out again.
    await group(page, 'Blood pressure').getByRole('button', { name: 'Add' }).tap()
    await expect(page.getByText('A new Blood pressure obsGroupControl has been added')).toBeVisible()
    await group(page, 'Blood pressure').last().getByLabel('Systolic').fill('118')
    await group(page, 'Blood pressure').last().getByRole('button', { name: 'Lying' }).tap()

    await choosePicture()
    await expect(page.getByRole('img', { name: 'Picture of the wound' })).toHaveJSProperty('naturalWidth', 1)
    await context.setOffline(true)
    // The failed upload must leave the first picture alone, and the same control must work again
    // once the network is back. Of the two pictures that then exist the last is deleted, so one
    // .png is left in the list.
    await choosePicture()
    await expect(page.getByText('The file could not be uploaded')).toBeVisible()
    await expect(page.getByRole('img', { name: 'Picture of the wound' })).toHaveCount(1)
    await context.setOffline(false)
    await choosePicture()
    await expect(page.getByRole('img', { name: 'Picture of the wound' })).toHaveCount(2)
    await group(page, 'Wound').getByRole('button', { name: 'Delete' }).last().tap()

    await page
      .getByLabel('Film of the gait')
      .setInputFiles({ name: 'gait.mp4', mimeType: 'video/mp4', buffer: Buffer.from('film') })
    await expect(page.getByLabel('Film of the gait')).toBeDisabled()

    await page.getByLabel('Blood group').selectOption('O positive')
    await page.getByRole('combobox', { name: 'Seen by' }).fill('prak')
    await page.getByRole('option', { name: 'Prakash Dhami' }).tap()
    await page.getByLabel('Vision').first().selectOption('6/12')
    await page.getByLabel('Referred to').selectOption('Village Clinic')
    await page.getByLabel('Ill since').fill('2024-12-01')
    await page.getByLabel('Date', { exact: true }).fill('2027-01-15')
    // The date still lacks its time, so this save has to be refused. With 09:30 added, both
    // together become the single value at 13-0.
    await page.getByRole('button', { name: 'Save' }).tap()
    await expect(page.getByRole('alert')).toHaveText('The form has errors and was not saved.')
    await page.getByLabel('Time').fill('09:30')
    await page.getByRole('button', { name: 'Abnormal' }).first().tap()
    // No save has succeeded so far, so what is compared next has come through closing and
    // reopening unsaved; that is why the new entries still have no uuid.
    await page.getByRole('button', { name: 'Close and reopen' }).tap()
    // Removing a saved group voids its member along with it, as at 18-1. The stored files' names
    // are shortened by `text`, since they differ from run to run.
    expect(await sent(page)).toEqual([
      '2-0 Cough since a week = saved 2-0',
      '2-1 Night sweats (every night) = saved 2-1',
      '6-0 72 ABNORMAL = saved 6-0',
      '7-0 Fever = saved 7-0',
      '7-0 Cough = saved 7-0 cough',
      '9-0 O positive',
      '12-0 2024-12-01',
      '13-0 2027-01-15 09:30',
      '18-0 = saved 18-0',
      '18-0/19-0 120 = saved 18-0/19-0',
      '18-0/20-0 80 = saved 18-0/20-0',
      '18-1 voided = saved 18-1',
      '18-1/19-0 voided = saved 18-1/19-0',
      '18-2',
      '18-2/19-0 118',
      '18-2/21-0 Lying',
      '22-0/23-0 Left arm = saved 22-0/23-0',
      '22-0/24-0 100/….png',
      '26-0 6/12',
      '30-0 100/….mp4',
      '31-0 4 = saved 31-0',
      '32-0 2',
    ])
    await expectStable(page)
  })
})
