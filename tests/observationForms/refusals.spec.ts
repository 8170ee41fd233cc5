import type { Locator, Page } from '@playwright/test'
import { told } from '../consultation/records'
import { addTemplate, openTemplate, pressSave, save } from '../consultation/steps'
import { box, button, group, list } from '../roles'
import { expect, test } from '../sandbox'
import { fieldOf, startConsultation } from './steps'

const GENERAL = 'Please correct what is marked in red.'
const errors = (page: Page) => page.locator('.messages').getByRole('alert')

async function expectMessage(page: Page, text: string) {
  await expect(errors(page)).toContainText(text)
  await button(errors(page), 'OK').click()
}

async function expectRefused(control: Locator, sentence: string, message = GENERAL) {
  await pressSave(control.page())
  await expect(control).toBeFocused()
  await expect(fieldOf(control)).toContainText(sentence)
  await expectMessage(control.page(), message)
}

test('a refused field says what is wrong and gets the focus, also from a closed group or section', async ({
  page,
  sandbox,
}) => {
  test.slow()
  const encounters = await startConsultation(page, sandbox, 'online')
  const [pulse, systolic] = [box(page, 'Pulse (/min)'), box(page, 'Systolic (mm Hg)')]
  await systolic.fill('120')
  await expectRefused(pulse, 'Must be filled in')
  await pulse.fill('80.5')
  await expectRefused(pulse, 'Must be a whole number', 'Please enter Integer value, decimal value is not allowed')
  await pulse.fill('80')
  await systolic.fill('900')
  await button(page, 'Collapse all').click()
  await expect(systolic).toBeHidden()
  await expectRefused(systolic, 'Must be between 30 and 300', 'outside the range of allowable values')

  await systolic.fill('12-0')
  await addTemplate(page, 'Antenatal Visit')
  await pressSave(page)
  await expectMessage(page, GENERAL)
  await openTemplate(page, 'Vitals')
  await expect(systolic).toBeFocused()
  await expect(systolic).toHaveValue('12-0')
  await button(page, 'Vitals has errors').click()
  await expectMessage(page, 'Please enter Numeric values')
  await expect(fieldOf(systolic)).toContainText('Not a number')
  await systolic.fill('')

  await openTemplate(page, 'Antenatal Visit')
  const [period, delivery] = [box(page, 'Last Menstrual Period'), box(page, 'Expected Delivery Date')]
  await period.fill('2999-01-01')
  await expectRefused(period, 'Must not be in the future')
  await period.fill('2024-03-05')
  await delivery.fill('2024-12-10')
  await box(page, 'Next Antenatal Visit').pressSequentially('12')
  await expectRefused(box(page, 'Next Antenatal Visit'), 'Needs both a date and a time')
  await box(page, 'Next Antenatal Visit').press('Backspace')
  await save(page)

  // Half a date is not an empty one, whether its input is still there or not.
  await delivery.press('Backspace')
  await openTemplate(page, 'Vitals')
  await openTemplate(page, 'Antenatal Visit')
  await expectRefused(delivery, 'The date is not complete')
  await delivery.pressSequentially('12112024')
  await addTemplate(page, 'History and Examination')
  await list(page, 'Chief Complaint').fill('Feve')
  await expectRefused(list(page, 'Chief Complaint'), 'Choose an answer from the list')
  await list(page, 'Chief Complaint').fill('Fev')
  await page.getByRole('option', { name: 'Fever' }).click()
  await expectRefused(box(page, 'Duration of Chief Complaint'), 'Say for how long')
  await list(page, 'Chief Complaint').fill('')
  await box(page, 'History Notes').fill('Well')
  await expectRefused(button(group(page, 'Allergies Known'), 'No'), 'Must be filled in')
  await button(group(page, 'Allergies Known'), 'No').click()
  await save(page)
  expect(encounters().flatMap(each => told(each).values)).toEqual([
    'Allergies Known: false',
    'Expected Delivery Date: 2024-12-11',
    'History Notes: Well',
    'Last Menstrual Period: 2024-03-05',
    'Pulse Abnormal: false',
    'Pulse: 80',
  ])
})

test('a rule that objects, throws or never ends is told of, and the form can still be saved', async ({
  page,
  sandbox,
}) => {
  const body = `Zanvik.ConceptSet.FormConditions.rules = {
    'Pulse Data': (_, values) => { while (values.Pulse === 7); },
    'Temperature Data': () => { throw new Error('The rule is out of order') },
    'Respiratory Rate': (_, values) => values['Respiratory Rate'] > values.Pulse ? { error: 'Faster than the pulse' } : {},
  }`
  sandbox.server.faults.add({ request: 'GET *formConditions.js', status: 200, body })
  const encounters = await startConsultation(page, sandbox, 'online')
  await expectMessage(page, 'The rule is out of order')
  await box(page, 'Pulse (/min)').fill('7')
  await expectMessage(page, 'was stopped after 2 seconds')
  await box(page, 'Pulse (/min)').fill('70')
  await box(page, 'Temperature (°C)').fill('37')
  await expectMessage(page, 'The rule is out of order')
  const rate = box(page, 'Respiratory Rate (/min)')
  await rate.fill('80')
  await expectRefused(rate, 'Faster than the pulse')
  await rate.fill('18')
  await save(page)
  expect(encounters().flatMap(each => told(each).values)).toEqual(
    expect.arrayContaining(['Pulse: 70', 'Temperature: 37', 'Respiratory Rate: 18']),
  )
})
