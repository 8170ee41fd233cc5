/*
 * Tests the consultation of the online client against a sandbox server whose answers can be
 * refused, cut off or held back. Each test starts with begin, which seeds the hospital, logs in,
 * opens one patient and answers a function that tells which encounters the server has gained for
 * that patient since. Where a press is meant to be stopped or to hang, the tests use pressSave and
 * pressTab, which do not wait for a result; where it has to succeed, they use save and openBoard,
 * which do.
 */
import type { Page } from '@playwright/test'
import { addCases, cases } from '../../sandbox/server/hospital/cases'
import { expectPatient, expectPatientList, openPatient, reachPatientList } from '../clinicalSteps'
import { button, press } from '../roles'
import { expect, type Sandbox, test } from '../sandbox'
import { newEncounters, told } from './records'
import {
  addFreeTextDiagnosis,
  addTemplate,
  expectBoard,
  openBoard,
  openConsultation,
  openTemplate,
  pressSave,
  pressTab,
  save,
  typeDiagnosis,
} from './steps'

/**
 * The request that carries a save. The tests match it to make a save fail or wait, and leave the
 * other requests alone.
 */
const POST = 'POST *zanvikencounter'
const note = (page: Page) => page.getByRole('textbox', { name: 'Consultation Notes' })
const errors = (page: Page) => page.locator('.messages .bad li')
const answer = (page: Page, name: string | RegExp) => page.getByRole('dialog').getByRole('button', { name }).click()

/**
 * The order matters: the cases are added before newEncounters looks, so their encounters count as
 * known, and the function that is answered starts out with an empty list.
 */
async function begin(page: Page, sandbox: Sandbox, patient: typeof cases.longTerm) {
  addCases(sandbox.server.hospital)
  const added = newEncounters(sandbox.server, patient.uuid)
  await reachPatientList(page, sandbox, 'online')
  await openPatient(page, patient.person.identifier)
  return () => added().map(told)
}

test('diagnoses are found, changed and deleted, and a save outlasts a refusal and a silence', async ({
  page,
  sandbox,
}) => {
  const saved = await begin(page, sandbox, cases.longTerm)
  await openConsultation(page)
  await openBoard(page, 'Diagnosis')
  // The row keeps its place in the list, so it still means this diagnosis when another empty row
  // appears below it.
  const row = await typeDiagnosis(page, 'enteric')
  await page.getByRole('option', { name: 'Enteric Fever=>Typhoid Fever' }).click()
  // "Secondary" is not among the things that told reports; the other two come back as PRESUMED and
  // "Ruled Out Diagnosis".
  for (const name of ['Secondary', 'Presumed', 'RULED OUT']) await row.getByRole('button', { name }).click()
  const hypertension = page.getByRole('listitem').filter({ hasText: 'Hypertension' })
  await hypertension.getByRole('button', { name: /^Hypertension/ }).click()
  await hypertension.getByRole('button', { name: 'Confirmed', exact: true }).click()
  // Without a listener Playwright dismisses the question, and the diagnosis would stay.
  page.once('dialog', question => question.accept())
  await press(page, 'Delete Diabetes Mellitus')
  await expect(page.getByText('Diabetes Mellitus')).toBeHidden()

  // First the server refuses, and its own message has to be shown. Then it stores the encounter
  // but cuts the answer, so the client cannot know that it was saved. In both cases the entries
  // have to stay on the screen, still marked as changed.
  for (const [fault, message] of [
    [{ status: 400, body: { error: { message: 'The visit is locked' } } }, 'The visit is locked'],
    [{ cut: true, afterStoring: true }, /could not be saved/],
  ] as const) {
    const mend = sandbox.server.faults.add({ request: POST, ...fault })
    await pressSave(page)
    await expect(errors(page)).toHaveText([message])
    await expect(row.locator('input')).toHaveValue('Enteric Fever')
    await expect(hypertension).toContainText('Changed!')
    // The fault has to go before the next one is tried, and before the save that is to succeed.
    mend()
  }
  await save(page)
  await expect(errors(page)).toHaveCount(0)
  await expect(hypertension).toContainText(/Initial: Presumed.*Current: Confirmed/)
  // One encounter only, although the cut request had already stored it: the repeated save must not
  // make a second. The typed "Enteric Fever" is told by its coded name, and the deleted diagnosis
  // is gone.
  expect(saved()).toMatchObject([
    { diagnoses: ['Hypertension, CONFIRMED', 'Typhoid Fever, PRESUMED, Ruled Out Diagnosis'] },
  ])
})

test('an admitted patient is discharged, and an earlier encounter of his is edited', async ({ page, sandbox }) => {
  const { encounters } = sandbox.server.hospital
  const saved = await begin(page, sandbox, cases.inpatient)
  // His latest encounter from before the test, picked now because the discharge will add a newer
  // one.
  const { encounterUuid = '' } = encounters.of(cases.inpatient.uuid).at(-1) ?? {}
  await openConsultation(page)
  await expect(page.getByRole('textbox', { name: 'Pulse' })).toBeVisible()
  // Held before the board opens, so that the choices cannot arrive and the notice has to appear.
  // Once the request is let go, "Try again" brings them.
  const goOn = sandbox.server.faults.hold('*/v1/concept')
  await openBoard(page, 'Disposition')
  await expect(page.getByText('The choices need the server')).toBeVisible()
  goOn()
  await press(page, 'Try again')
  await page.getByLabel('Disposition Type').selectOption({ label: 'Discharge Patient' })
  await page.getByLabel('Disposition Notes').fill('Walks unaided')
  await save(page)
  expect(saved()).toMatchObject([{ disposition: ['DISCHARGE', 'Disposition Note: Walks unaided'] }])

  // Turns the address of the disposition board, from that word to its end, into the consultation
  // of the given encounter. This needs the page to be on that board still after the save.
  await page.goto(page.url().replace(/disposition.*/, `consultation?encounterUuid=${encounterUuid}`))
  await expect(page.getByText('Editing the encounter of')).toBeVisible()
  await note(page).fill('Added afterwards')
  await save(page)
  // Looked up directly, because saved() leaves out encounters that were there at the start.
  expect(told(encounters.find(encounterUuid) as never).values).toContain('Consultation Note: Added afterwards')
  // The edit changes the old encounter and adds none: the discharge is still the only new one.
  expect(saved()).toHaveLength(1)
})

test('invalid input stops a save, a tab and Back, with one message and the focus on the field', async ({
  page,
  sandbox,
}) => {
  await begin(page, sandbox, cases.longTerm)
  await openConsultation(page)
  const field = (name: string) => page.getByRole('main').getByRole('textbox', { name })
  await field('Pulse').fill('900')
  await pressSave(page)
  await expect(field('Pulse')).toBeFocused()
  await expect(errors(page)).toHaveCount(1)
  await field('Pulse').fill('90')
  await addTemplate(page, 'Triage')
  // Triage now has a weight but no pulse, which is refused. Vitals is opened on top, so the
  // refusal has to bring Triage back before it can put the focus on the empty pulse.
  await field('Weight').fill('52')
  await openTemplate(page, 'Vitals')
  await pressTab(page, 'Diagnosis')
  await expect(page.getByRole('heading', { name: 'Triage' })).toBeVisible()
  await expect(field('Pulse')).toBeFocused()
  await field('Pulse').fill('90')
  await openBoard(page, 'Diagnosis')

  // Text that is neither accepted nor chosen from the list also counts as invalid.
  const row = await typeDiagnosis(page, 'Half-typ')
  await page.goBack()
  await expect(row.getByRole('button', { name: 'Accept' })).toBeFocused()
  await expect(errors(page)).toHaveCount(1)
  // Back was stopped, so the address has to be that of the diagnosis board still. After the row is
  // removed the same Back goes through.
  await expect(page).toHaveURL(/\/diagnosis\b/)
  await press(page, 'Remove Half-typ')
  await page.goBack()
  await expectBoard(page, 'Observations')
  await expect(errors(page)).toHaveCount(0)
})

test('a double press on "Remove" takes away one diagnosis or test, not the next as well', async ({ page, sandbox }) => {
  await begin(page, sandbox, cases.longTerm)
  await openConsultation(page)
  await openBoard(page, 'Diagnosis')
  for (const name of ['Cough', 'Fever', 'Pain']) await addFreeTextDiagnosis(page, name)
  // The second press falls where the next row may have moved up. Three diagnoses less one leaves
  // two; if the press went through to "Fever", one would be left.
  await button(page, 'Remove Cough').dblclick()
  await expect(page.getByRole('button', { name: /^Remove/ })).toHaveCount(2)
  await openBoard(page, 'Orders')
  // The first press ends the search, and other tests come under the finger.
  await page.getByLabel('Search:').fill('widal')
  await button(page, 'Widal Test').dblclick()
  for (const name of ['Malaria Rapid Test', 'Haemoglobin']) await press(page, name)
  await button(page, 'Remove Malaria Rapid Test').dblclick()
  // Three tests were chosen and one removed. A stray choice from the double press on the Widal
  // Test would give three, a stray removal one.
  await expect(page.getByRole('button', { name: /^Remove/ })).toHaveCount(2)
})

test('nothing is typed or pressed while a save is under way, and the focus stays where it is', async ({
  page,
  sandbox,
}) => {
  const saved = await begin(page, sandbox, cases.longTerm)
  await openConsultation(page)
  const field = (name: string) => page.getByRole('main').getByRole('textbox', { name })
  const temperature = field('Temperature')
  await field('Pulse').fill('88')
  // Keeps the save under way until goOn is called; everything up to there happens during the save.
  const goOn = sandbox.server.faults.hold(POST)
  await pressSave(page)
  await temperature.focus()
  await page.keyboard.type('39')
  await expect(temperature).toBeFocused()
  await expect(temperature).toHaveValue('')
  // As the keyboard of a tablet does it.
  const keyboard = await page.context().newCDPSession(page)
  // Text from a screen keyboard comes as a composition and not as key presses, so a guard on keys
  // alone would let it in.
  await keyboard.send('Input.imeSetComposition', { text: '39', selectionStart: 2, selectionEnd: 2 })
  await keyboard.send('Input.insertText', { text: '39' })
  await expect(temperature).toHaveValue('')
  // The focus can still move: the fields turn away input but are not disabled, which would lose
  // the focus.
  await page.keyboard.press('Shift+Tab')
  await expect(temperature).not.toBeFocused()
  await page.getByRole('banner').getByRole('button', { name: 'Save' }).focus()
  await page.keyboard.press('Enter')
  goOn()
  await expect(page.getByText('Saved', { exact: true })).toBeVisible()
  await expect(field('Pulse')).toHaveValue('88')
  // The same typing that was turned away before has to work once the save is over.
  await temperature.focus()
  await page.keyboard.type('39')
  await expect(temperature).toHaveValue('39')
  await save(page)
  // The values also hold flags such as "Pulse Abnormal", so only the two that matter are asked
  // for.
  expect(saved()[0]?.values).toEqual(expect.arrayContaining(['Pulse: 88', 'Temperature: 39']))
})

const WAYS_OUT = {
  'a link': (page: Page) => page.locator('#patients-link').click(),
  // Past the first board and the dashboard, to the list.
  Back: (page: Page) => page.evaluate(() => history.go(-3)),
}

for (const [way, leave] of Object.entries(WAYS_OUT))
  test(`the three answers to the question before leaving by ${way}`, async ({ page, sandbox }) => {
    const { identifier } = cases.longTerm.person
    const saved = await begin(page, sandbox, cases.longTerm)
    // Leaves an unsaved note and tries to go. The note has to be empty at first, which on the
    // second call shows that "Given up" was really dropped.
    const write = async (text: string) => {
      await openConsultation(page)
      await openBoard(page, 'Consultation')
      await expect(note(page)).toHaveValue('')
      await note(page).fill(text)
      await leave(page)
    }
    await write('Given up')
    await answer(page, 'Cancel')
    await expect(page).toHaveURL(/\/consultation\b/)
    await expect(note(page)).toHaveValue('Given up')
    await expectPatient(page, identifier)
    // After "Cancel" an ordinary single Back has to raise the question again.
    await (way === 'Back' ? page.goBack() : leave(page))
    // The dot stands for the apostrophe, whichever form it has. The pattern for "Save" is tied to
    // the start, so it cannot match this button.
    await answer(page, /^Don.t save/)
    await expectPatientList(page)

    await openPatient(page, identifier)
    await write('Kept')
    await answer(page, /^Save/)
    await expectPatientList(page)
    await expect(page).toHaveURL(/patient\/search$/)
    // A single encounter with the second note: the first never reached the server.
    expect(saved()).toMatchObject([{ values: ['Consultation Note: Kept'] }])
  })
