import type { Page } from '@playwright/test'
import { addCases, cases } from '../../sandbox/server/hospital/cases'
import { openPatient, reachPatientList } from '../clinicalSteps'
import { openBoard, openConsultation, pressSave, pressTab, save } from '../consultation/steps'
import { watchPrinter } from '../printer'
import { button, press } from '../roles'
import { expect, type Sandbox, test } from '../sandbox'
import { newDrugOrders } from './records'
import {
  acceptDrug,
  addFreeText,
  chooseDrug,
  field,
  fillInDose,
  form,
  history,
  newLines,
  pressAdd,
  reviseDose,
  savedLine,
} from './steps'

const { person, uuid } = cases.treated

async function reachMedication(page: Page, sandbox: Sandbox) {
  addCases(sandbox.server.hospital, [cases.treated])
  await reachPatientList(page, sandbox, 'online')
  await openPatient(page, person.identifier)
  await openConsultation(page)
  await openBoard(page, 'Medication')
  return newDrugOrders(sandbox.server, uuid)
}

test('new drugs on two tabs reach the server and the paper as the screen has them', async ({
  context,
  page,
  sandbox,
}) => {
  test.slow()
  const nextSheet = await watchPrinter(context)
  const atServer = await reachMedication(page, sandbox)
  const dialog = page.getByRole('dialog')
  const orderSets = page.getByRole('region', { name: 'Order an Order Set' })

  await test.step('"Clear" leaves nothing of what was typed', async () => {
    const typed = { 'Drug Name': 'Para', Dose: '1-2', Duration: '3.', 'Additional Instructions': 'At night' }
    for (const [label, text] of Object.entries(typed)) await field(page, label).fill(text)
    await press(form(page), 'Clear')
    for (const label of Object.keys(typed)) await expect(field(page, label)).toHaveValue('')
  })

  await test.step('a drug that is accepted before its list has come is the one on the list, with the units entered meanwhile', async () => {
    const goOn = sandbox.server.faults.hold('*/drug')
    await acceptDrug(page, 'Cetirizine 10 mg Tablet')
    await page.locator('#treatment-doseUnits').selectOption('Capsule(s)')
    goOn()
    await expect(field(page, 'Drug Name')).toHaveValue('Cetirizine 10 mg Tablet (Tablet)')
    await expect(form(page).locator('option:checked')).toContainText(['Capsule(s)', 'Oral'])
    await press(form(page), 'Clear')
  })

  await test.step('a form that is half filled holds the doctor', async () => {
    await chooseDrug(page, 'albuter', 'Albuterol => Salbutamol 4 mg Tablet')
    await pressTab(page, 'Consultation')
    await expect(field(page, 'Dose')).toBeFocused()
  })

  await test.step('a uniform, a variable and a free-text line', async () => {
    await field(page, 'Dose').pressSequentially('0.5')
    await field(page, 'Frequency').selectOption('Thrice a day')
    await field(page, 'Duration').fill('5')
    await expect(field(page, 'Total Quantity')).toHaveValue('8')
    await page.keyboard.press('Enter')
    await expect(field(page, 'Drug Name')).toBeFocused()
    await chooseDrug(page, 'cetiri')
    await press(form(page), 'Doses by time of day')
    for (const [time, dose] of Object.entries({ Morning: '1', Afternoon: '0', Evening: '2', Duration: '3' }))
      await field(page, time).fill(dose)
    await pressAdd(page)
    await addFreeText(page, 'Ginger tea')
  })

  await test.step('an edit, and one duration for two lines', async () => {
    await press(newLines(page).first(), 'Edit')
    await expect(field(page, 'Dose')).toHaveValue('0.5')
    await field(page, 'Dose').fill('1')
    await field(page, 'and').selectOption('½')
    await pressAdd(page)
    await press(page.getByRole('main'), 'Change Duration')
    await expect(page.locator('.bulk-duration .num')).toBeFocused()
    await page.getByRole('checkbox', { name: 'Ginger tea' }).uncheck()
    for (const refused of ['1.5', '0', '9864235158']) {
      await page.locator('.bulk-duration .num').fill(refused)
      await press(page.getByRole('main'), 'Update')
      await expect(page.locator('.bulk-duration .num')).toBeFocused()
    }
    await page.locator('.bulk-duration .num').fill('')
    await press(page.getByRole('main'), 'Longer')
    await page.locator('.bulk-duration select').selectOption('Week(s)')
    await press(page.getByRole('main'), 'Update')
    await expect(newLines(page).locator('.drug-description')).toHaveText([
      '1½ Tablet(s), Thrice a day, After meals, Oral - 1 Week(s)(32 Tablet(s))',
      '1-0-2 Tablet(s), After meals, Oral - 1 Week(s)(21 Tablet(s))',
      '1 Tablet(s), Twice a day, After meals, 5 Day(s)(10 Tablet(s))',
    ])
  })

  await test.step('conflicts with an order without an end, and with one that ends', async () => {
    await chooseDrug(page, 'atenolol')
    await fillInDose(page, '1', '5')
    await pressAdd(page)
    await expect(dialog).toContainText('You can stop the active drug order and create a new one.')
    await expect(dialog).toContainText('A stop takes effect with the next save')
    await press(dialog, 'Ok')
    await press(savedLine(page, 'Atenolol'), 'Stop')
    await pressAdd(page)
    await expect(dialog).toContainText(
      'is stopped with the next save. Press "Clear" and save, then enter the new order.',
    )
    await press(dialog, 'Ok')
    await press(savedLine(page, 'Atenolol'), 'Undo')
    await chooseDrug(page, 'doxy')
    await field(page, 'Duration').focus()
    for (const _ of [1, 2]) await page.keyboard.press('Enter')
    await press(dialog, 'Refill')
    await expect(newLines(page)).toHaveCount(4)
  })

  await test.step('an order set of which one drug is taken already', async () => {
    await orderSets.getByLabel('Search').fill('diab')
    await press(orderSets, 'Add')
    await expect(dialog.getByRole('listitem')).toContainText(['Metformin'])
    await press(dialog, 'Close')
    await expect(page.getByText('Only the drugs that are ticked are prescribed.')).toBeVisible()
    await page.getByRole('checkbox', { name: 'Enalapril' }).check()
  })

  await test.step('the drop-down of the second tab, and the summary', async () => {
    await openBoard(page, 'Long-term drugs')
    await expect(newLines(page)).toHaveCount(0)
    await field(page, 'Drug Name').selectOption('Insulin 40 IU/ml Injection')
    await field(page, 'Dose').fill('8')
    await field(page, 'Frequency').selectOption('Twice a day')
    await pressAdd(page)
    await openBoard(page, 'Consultation')
    for (const drug of ['Ginger tea', 'Enalapril', 'Insulin']) await expect(page.getByRole('main')).toContainText(drug)
  })

  await save(page)
  expect(atServer()).toEqual([
    'NEW Cetirizine 10 mg Tablet: 1-0-2 Tablet(s) for 1 Week(s)',
    'NEW Doxycycline 100 mg Capsule: 1 Capsule(s) Twice a day for 5 Day(s)',
    'NEW Enalapril 5 mg Tablet: 1 Tablet(s) Once a day for 30 Day(s)',
    'NEW Ginger tea: 1 Tablet(s) Twice a day for 5 Day(s)',
    'NEW Insulin 40 IU/ml Injection: 8 IU Twice a day',
    'NEW Salbutamol 4 mg Tablet: 1.5 Tablet(s) Thrice a day for 1 Week(s)',
  ])

  const printing = await context.newPage()
  await printing.goto(page.url().replace(/\/dashboard.*/, '/latest-prescription-print'))
  await expect(printing.getByText('Please close this tab.')).toBeVisible()
  expect((await nextSheet()).text).toMatch(/Harka Tamata.*Enalapril.*1½ Tablet\(s\), Thrice a day/s)
})

test('drugs that are taken are refilled, revised, stopped, voided and dispensed', async ({ page, sandbox }) => {
  test.slow()
  const { faults } = sandbox.server
  const atServer = await reachMedication(page, sandbox)
  const row = (drug: string) => page.getByRole('region', { name: 'Taken now' }).getByRole('row', { name: drug })

  await press(savedLine(page, 'Paracetamol'), 'Refill')
  await expect(field(page, 'Drug Name')).toBeFocused()
  await reviseDose(page, savedLine(page, 'Amlodipine'), '2')
  await press(savedLine(page, 'Omeprazole'), 'Dispensed')
  await press(savedLine(page, 'Metformin'), 'Stop')
  await press(savedLine(page, 'Doxycycline'), 'Stop')
  await savedLine(page, 'Doxycycline').getByLabel('Reason').selectOption('Side effects')
  await savedLine(page, 'Doxycycline').getByLabel('Notes on the stop').fill('a rash')

  await openBoard(page, 'Long-term drugs')
  await press(row('Metformin'), 'Undo')
  page.once('dialog', question => question.accept())
  await press(row('Atenolol'), 'Remove')
  await expect(row('Atenolol')).toHaveCount(0)

  faults.add({ request: 'POST */zanvikencounter', cut: true })
  await pressSave(page)
  await expect(page.getByRole('alert')).toBeVisible()
  faults.clear()
  await save(page)
  expect(atServer()).toEqual([
    'DISCONTINUE Doxycycline 100 mg Capsule',
    'NEW Paracetamol 500 mg Tablet: 1 Tablet(s) Thrice a day for 3 Day(s)',
    'REVISE Amlodipine 5 mg Tablet: 2 Tablet(s) Once a day for 60 Day(s)',
  ])

  await openBoard(page, 'Medication')
  const dispensed = savedLine(page, 'Omeprazole').getByRole('button', { name: 'Dispensed', pressed: true })
  await expect(dispensed).toBeDisabled()
  await expect(savedLine(page, 'Doxycycline')).toContainText(/Stopped on .* due to a rash \(Side effects\)/)
  await expect(savedLine(page, 'Atenolol')).toHaveCount(0)

  await openBoard(page, 'Consultation')
  faults.add({ request: '*/zanvikcore/drugOrders', cut: true })
  await openBoard(page, 'Medication')
  await expect(history(page)).toContainText('The prescriptions of earlier visits need the server')
})

test('the second press of a double one neither undoes the first nor meets another drug', async ({ page, sandbox }) => {
  await page.setViewportSize({ width: 800, height: 1280 })
  await reachMedication(page, sandbox)
  await field(page, 'Drug Name').fill('Honey')
  for (const name of ['Accept', 'SOS', 'Doses by time of day']) await button(form(page), name).dblclick()
  for (const name of ['Accept', 'SOS']) await expect(button(form(page), name)).toHaveAttribute('aria-pressed', 'true')
  await expect(field(page, 'Morning')).toBeVisible()
  await press(form(page), 'Clear')
  await button(savedLine(page, 'Omeprazole'), 'Dispensed').dblclick()
  await expect(button(savedLine(page, 'Omeprazole'), 'Dispensed')).toHaveAttribute('aria-pressed', 'true')
  await addFreeText(page, 'Ginger tea')
  await button(savedLine(page, 'Omeprazole'), 'Refill').dblclick()
  await button(savedLine(page, 'Metformin'), 'Stop').dblclick()
  await expect(savedLine(page, 'Metformin')).toContainText('Stops when saved')
  await button(history(page), 'Refill All').dblclick()
  await expect(button(history(page), 'Refill All')).toBeDisabled()
  await button(savedLine(page, 'Amlodipine'), 'Revise').focus()
  for (const _ of [1, 2]) await page.keyboard.press('Enter')
  await expect(field(page, 'Dose')).toBeFocused()
  // Drugs of one moment are listed by the numbers that the server has drawn for them.
  const names = async () => (await newLines(page).locator('strong').allTextContents()).map(name => name.split(' ')[0])
  const refilled = ['Amlodipine', 'Doxycycline', 'Omeprazole', 'Paracetamol']
  await expect.poll(async () => (await names()).sort()).toEqual([...refilled, 'Ginger'].sort())
})
