import type { Locator, Page } from '@playwright/test'
import type { EncounterTransaction, ObservationRecord } from '../../app/common/records/encounter'
import { told } from '../consultation/records'
import { addTemplate, backToDashboard, openConsultation, openTemplate, save } from '../consultation/steps'
import { platforms } from '../platforms'
import { box, button, group, list } from '../roles'
import { expect, test } from '../sandbox'
import { fieldOf, PICTURE, search, startConsultation, upload, VIDEO } from './steps'

const REVIEW = 'Chronic Care Review'

/** By a finger or by the keyboard. */
type Press = (target: Locator) => Promise<void>

const rows = (page: Page) => page.getByRole('table', { name: 'Medicines at Home' }).locator('tbody tr')
const ulcer = (page: Page, index: number) => group(page, 'Ulcer').nth(index)
const answer = (place: Page | Locator, question: string, name: string) => button(group(place, question), name)
const holding = (place: Locator, value: string) =>
  place.filter({ has: place.page().locator(`input[value="${value}"]`) })

async function fillVitals(page: Page, press: Press) {
  await box(page, 'Pulse (/min)').pressSequentially('112')
  await expect(fieldOf(box(page, 'Pulse (/min)'))).toContainText('Abnormal (60 - 100)')
  await press(button(page, 'Notes on Pulse'))
  await box(page, 'Notes on Pulse').fill('After the walk')
  await expect(answer(page, 'Posture', 'Lying')).toBeDisabled()
  await box(page, 'Systolic (mm Hg)').fill('120')
  await press(answer(page, 'Posture', 'Lying'))
  await press(button(page, 'Raise Pain Score'))
}

async function fillFields(page: Page, press: Press) {
  await search(list(page, 'Illness'), 'diab', 'Diabetes => Sugar Disease')
  await box(page, 'Duration of Illness').fill('2')
  await list(page, 'Unit of time for Illness').selectOption('Weeks')
  await press(button(page, 'Add another Illness'))
  await page.keyboard.type('Gout')
  await press(button(page, 'Accept').last())
  await list(page, 'Month').selectOption('March')
  await list(page, 'Year').selectOption('2019')
  await press(button(fieldOf(list(page, 'Control')), 'Unknown'))
  await list(page, 'Control').selectOption('Well Controlled')
  await press(button(fieldOf(box(page, 'Blood Sugar (mg/dl)')), 'Unknown'))
  await box(page, 'Last Meal').fill('2024-03-05')
  await box(page, 'Time').fill('07:30')
  await box(page, 'Home Sugar Reading (mg/dl)').first().fill('90')
  await box(page, 'Home Sugar Reading (mg/dl)').last().fill('95.5')
  await search(list(page, 'New Symptoms'), 'thir', 'Great Thirst')
  // The whole name chooses it as the field is left.
  await list(page, 'New Symptoms').pressSequentially('fever')
  await search(list(page, 'Main Worry'), 'cost', 'Cost of Medicines')
  await search(list(page, 'Daily Work'), 'farm', 'Farmer')
  await press(answer(page, 'Left Foot', 'Numb'))
  await list(page, 'Sent On To').selectOption('Eye Clinic')
  await upload(group(page, 'Walking Video'), VIDEO)
  await button(page, 'Delete Walking Video').waitFor()
}

/** Three rows and three ulcers, of which the last go again with what is wrong in them. */
async function fillCopies(page: Page, press: Press) {
  for (const [index, [name, tablets]] of [
    ['Metformin', '2'],
    ['Aspirin', '0'],
    ['Wrong', '99'],
  ].entries()) {
    if (index) await press(button(rows(page).first(), 'Add'))
    await box(rows(page).nth(index), 'Medicine').fill(String(name))
    await box(rows(page).nth(index), 'Tablets a Day').fill(String(tablets))
  }
  await press(button(rows(page).last(), 'Remove this row'))
  await press(answer(ulcer(page, 0), 'Ulcer Infected', 'Yes'))
  await press(answer(ulcer(page, 0), 'Ulcer Signs', 'Pus'))
  await upload(group(page, 'Ulcer Picture'), PICTURE)
  await expect(page.getByRole('img', { name: 'Ulcer Picture' })).toHaveJSProperty('naturalWidth', 1)
  for (const [index, width] of ['1', '2', '99'].entries()) {
    if (index) await press(button(ulcer(page, index - 1), 'Add another Ulcer'))
    await box(ulcer(page, index), 'Ulcer Width (cm)').fill(width)
  }
  await press(button(ulcer(page, 2), 'Remove Ulcer'))
}

/** A template and a data-defined form that are removed leave nothing; the form is then added again. */
async function fillOthers(page: Page, press: Press) {
  for (const [label, field] of [
    ['Nutrition', 'Weight'],
    ['Triage', 'Temperature'],
  ] as const) {
    await addTemplate(page, label)
    await page.getByRole('textbox', { name: field }).fill('40')
    await press(button(page.getByRole('region', { name: label }).locator('> header'), 'Remove'))
  }
  await addTemplate(page, 'Triage')
  await page.getByRole('textbox', { name: 'Pulse' }).fill('88')
  await addTemplate(page, 'History and Examination')
  await box(page, 'History Notes').fill('Tired')
  await press(answer(page, 'Allergies Known', 'No'))
  await page.getByRole('checkbox', { name: 'Pin' }).check()
}

/** Of two saved copies only the second can be removed; which that is, depends on who stored them. */
async function changeSaved(page: Page, press: Press) {
  await openTemplate(page, REVIEW)
  await press(button(holding(rows(page), 'Aspirin'), 'Remove this row'))
  await press(button(page, 'Remove Fever'))
  await press(answer(page, 'Advice Topics', 'Diet'))
  await press(answer(holding(group(page, 'Ulcer'), '1'), 'Ulcer Infected', 'No'))
  await press(button(page, 'Delete Walking Video'))
  await openTemplate(page, 'Triage')
  await page.getByRole('textbox', { name: 'Pulse' }).fill('90')
}

async function changeAgain(page: Page, press: Press): Promise<string> {
  await openTemplate(page, REVIEW)
  await expect(rows(page)).toHaveCount(1)
  await expect(list(page, 'Sent On To')).toContainText('Eye Clinic')
  const second = box(page, 'Home Sugar Reading (mg/dl)').last()
  const removed = await second.inputValue()
  await press(button(page, 'Remove Home Sugar Reading'))
  await list(page, 'Main Worry').fill('')
  await openTemplate(page, 'Vitals')
  await press(button(page, 'Notes on Pulse (written)'))
  await expect(box(page, 'Notes on Pulse')).toHaveValue('After the walk')
  await box(page, 'Systolic (mm Hg)').fill('')
  return removed
}

async function expectNeedsServer(page: Page) {
  await openTemplate(page, REVIEW)
  await expect(fieldOf(list(page, 'Sent On To'))).toContainText('The answers come from the server')
  await expect(list(page, 'Sent On To').locator('option:checked')).toHaveText('Eye Clinic')
  await expect(group(page, 'Walking Video')).toContainText('This file is kept on the server')
  await list(page, 'Daily Work').press('s')
  await expect(page.getByText('Suggestions need the server')).toBeVisible()
  await list(page, 'Daily Work').press('Backspace')
  const picture = group(holding(group(page, 'Ulcer'), '2'), 'Ulcer Picture')
  await upload(picture, PICTURE)
  await expect(picture).toContainText('The file was not uploaded')
}

const KEPT = [
  ...['Pulse: 112', 'Pulse Abnormal: true', 'Pain Score: 0', 'History Notes: Tired', 'Allergies Known: false'],
  ...['Illness: Sugar Disease', 'Illness Duration: 20160', 'Other Illness: Gout', 'Diagnosed In: 2019-3-01'],
  ...['Illness Control: Well Controlled', 'Illness Control Unknown: false', 'Clinic Sugar Unknown: true'],
  ...['Last Meal: 2024-03-05 07:30', 'New Symptoms: Great Thirst', 'Daily Work: Farmer', 'Left Foot: Numb'],
  ...['Home Medicine Name: Metformin', 'Tablets a Day: 2', 'Ulcer Width: 1', 'Ulcer Width: 2', 'Ulcer Picture: a file'],
  ...[
    'Advice Topics: Foot Care',
    'Sent On To: Eye Clinic',
    'Weeks to Next Review: 4',
    'Ulcer Infected: false',
    'Pulse: 90',
  ],
]
const CLEARED_LAST = ['Systolic: 120', 'Systolic Abnormal: false', 'Posture: Lying', 'Main Worry: Cost of Medicines']
const READINGS = ['Home Sugar Reading: 90', 'Home Sugar Reading: 95.5']

const valuesIn = (encounters: readonly EncounterTransaction[]) =>
  encounters.flatMap(each => told(each).values.map(text => text.replace(/100\/.*/, 'a file')))
const everyOne = (observations: readonly ObservationRecord[] = []): ObservationRecord[] =>
  observations.flatMap(each => [each, ...everyOne(each.groupMembers)])

for (const platform of [...platforms, 'online' as const]) {
  const isOnline = platform === 'online'
  const isTablet = !isOnline && platform.name === 'tablet'
  const press: Press = target => (isTablet ? target.tap() : target.press('Enter'))

  test.describe(isOnline ? 'online client' : platform.name, () => {
    if (isTablet) test.use({ hasTouch: true, viewport: { width: 800, height: 1280 } })

    test('every kind of field is saved as it was seen, and again after changes', async ({ page, sandbox }) => {
      test.slow()
      const encounters = await startConsultation(page, sandbox, platform)
      const expectAtServer = async (values: readonly string[]) => {
        await backToDashboard(page)
        if (!isOnline) await button(page, 'Sync').click()
        await expect.poll(() => valuesIn(encounters())).toEqual([...values].sort())
        if (!isOnline) await expect(button(page, 'Sync')).toBeEnabled()
        await openConsultation(page)
      }
      await fillVitals(page, press)
      await addTemplate(page, REVIEW)
      await fillFields(page, press)
      await fillCopies(page, press)
      await fillOthers(page, press)
      await save(page)

      const cuts = isOnline
        ? []
        : ['/openmrs', '/document_images'].map(path => sandbox.server.faults.add({ request: `*${path}*`, cut: true }))
      await page.reload()
      if (!isOnline) await expectNeedsServer(page)
      await changeSaved(page, press)
      await save(page)
      for (const mend of cuts) mend()
      await expectAtServer([...KEPT, ...CLEARED_LAST, ...READINGS])

      const [sent] = everyOne(encounters()[0]?.observations).filter(({ concept }) => concept.name === 'Main Worry')
      const removed = await changeAgain(page, press)
      await save(page)
      await expectAtServer([...KEPT, ...READINGS.filter(text => !text.endsWith(` ${removed}`))])
      const posts = sandbox.server.journal.records.filter(({ path }) => path.endsWith('zanvikencounter'))
      const voided = everyOne((posts.at(-1)?.body as EncounterTransaction | undefined)?.observations).filter(
        each => each.voided,
      )
      expect(voided.map(({ uuid }) => uuid)).toContain(sent?.uuid)
      await openTemplate(page, 'History and Examination')
      await expect(page.getByRole('checkbox', { name: 'Pin' })).toBeChecked()
    })
  })
}
