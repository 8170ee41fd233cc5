import type { Page } from '@playwright/test'
import { platforms } from '../platforms'
import { watchPrinter } from '../printer'
import { expect, test } from '../sandbox'
import { expectLauncher } from '../steps'
import {
  configurationWith,
  expectMessage,
  fillInPatient,
  openNewPatient,
  openRegistration,
  print,
  save,
  scan,
  search,
  setUp,
} from './steps'

const printAction = {
  id: 'print',
  extensionPointId: 'org.zanvik.registration.patient.search.result.action',
  label: 'Print',
  url: '/patient/{{patientUuid}}?launch=dialog',
}

test.use({
  configuration: configurationWith({
    'app.json': { config: { addressHierarchy: { showAddressFieldsTopDown: true }, showBirthTime: true } },
    'extension.json': { printAction },
  }),
})

test.beforeEach(async ({ page, sandbox }) => {
  test.slow()
  for (const platform of platforms.filter(({ name }) => name === 'browser app')) await setUp(page, sandbox, platform)
})

/** What the browser says at the field to which it has led. */
async function expectRefusalAt(page: Page, id: string, saying: string | RegExp) {
  await save(page)
  await expect(page.locator(`#${id}`)).toBeFocused()
  expect(
    await page.locator(`#${id}`).evaluate((input: HTMLInputElement) => `${input.validationMessage} ${input.title}`),
  ).toMatch(saying)
}

test('paging, Back, one hit by number, a printed screen, and the way out of a form', async ({
  context,
  page,
  sandbox,
}) => {
  const nextSheet = await watchPrinter(context)
  await page.reload()
  await openRegistration(page)
  const rows = page.locator('tbody tr')
  await search(page, 'Name', 'ZAN')
  await expect(rows).toHaveCount(50)
  await rows.last().scrollIntoViewIfNeeded()
  await expect(rows).not.toHaveCount(50)
  await rows.last().scrollIntoViewIfNeeded()
  await expect(page.getByText('No more patients.')).toBeVisible()
  await search(page, 'Patient ID', 'XYZ')
  await expect(page.getByText('No patient on this device has the ID XYZ.')).toBeVisible()
  await page.goBack()
  await expect(page.getByLabel('Name', { exact: true })).toHaveValue('ZAN')
  await expect(rows).toHaveCount(50)

  await search(page, 'Name', 'Samir Kuikel')
  await page.getByRole('link', { name: 'Print' }).click()
  expect((await nextSheet()).values).toContain("O'Kuikel")

  await page.getByLabel('Name', { exact: true }).focus()
  await scan(page, 'ZAN777777')
  await expect(page.getByText('No patient on this device has the ID ZAN777777.')).toBeVisible()
  await search(page, 'Patient ID', 'ZAN999999')
  await expect(page.getByText('No patient on this device has the ID ZAN999999.')).toBeVisible()
  await scan(page, 'ZAN200900')
  await expect(page.locator('#patientIdentifierValue')).toHaveText('ZAN200900')
  await expect(page.locator('#givenNameLocal')).toBeFocused()
  await scan(page, 'ZAN201344')
  await expectMessage(page, 'A scan doesn’t save this form')
  await expect(page.locator('#givenNameLocal')).toHaveValue('')
  for (const [field, text] of [
    ['cityVillage', 'A hamlet'],
    ['middleName', 'Devi'],
    ['ageYears', '34'],
  ] as const) {
    await page.locator(`#${field}`).fill(text)
    await page.locator(`#${field}`).selectText()
    await scan(page, 'ZAN201344')
    await expect(page.locator(`#${field}`)).toHaveValue(text)
  }
  const faults: Error[] = []
  page.on('pageerror', fault => faults.push(fault))
  // A browser that fills in a field tells of a key without a name.
  await page.locator('#middleName').evaluate(input => input.dispatchEvent(new Event('keydown', { bubbles: true })))
  await page.getByRole('link', { name: 'Search' }).click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect(page).toHaveURL(/#\/patient\//)
  await expect(page.locator('#middleName')).toHaveValue('Devi')
  expect(faults).toEqual([])

  await test.step('a card names no diagnosis that was ruled out', async () => {
    const diagnosisStatusConcept = { name: 'Ruled Out Diagnosis' }
    const body = [{ freeTextAnswer: 'Asthma' }, { freeTextAnswer: 'Leprosy', diagnosisStatusConcept }]
    const mend = sandbox.server.faults.add({ request: '*diagnosis/search*', status: 200, body })
    await print(page, 'Print the card in Hindi')
    const { text } = await nextSheet()
    expect(text).toContain('Asthma')
    expect(text).not.toContain('Leprosy')
    mend()
  })

  await test.step('a server that never answers holds up neither form nor card', async () => {
    sandbox.server.faults.hold('/openmrs/*')
    await page.reload()
    await page.locator('#middleName').fill('Devi')
    await print(page, 'Print the card in Hindi')
    expect((await nextSheet()).text).toMatch(/ZAN200900.*server/s)
    await expect(page.locator('#overlay')).toBeHidden()
  })

  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: "Don't save" }).click()
  await expectLauncher(page)
})

test('each refusal keeps the entries and says what is wrong; relationships and a death are saved', async ({ page }) => {
  await openRegistration(page)
  await openNewPatient(page)
  await expectRefusalAt(page, 'givenName', /fill/)
  await fillInPatient(page, 'Tara')

  await page.getByLabel('Date of birth').fill('2068-12-27')
  await expectRefusalAt(page, 'birthdate', /or earlier/)
  await page.getByLabel('Years').fill('34')
  await page.getByLabel('Years').clear()
  await expectRefusalAt(page, 'ageYears', /fill/)
  await page.keyboard.type('40')
  await page.getByLabel("Father's or husband's name").clear()
  await page.getByRole('button', { name: 'Household' }).click()
  await expectRefusalAt(page, 'fatherName', /fill/)
  await page.keyboard.type('Mohan')
  // The server refuses longer names.
  await page.locator('#middleName').pressSequentially('x'.repeat(51))
  await expect(page.locator('#middleName')).toHaveValue('x'.repeat(50))
  await page.locator('#middleName').clear()
  await page.getByLabel('Phone').fill('call me')
  await expectRefusalAt(page, 'phoneNumber', 'at least 6 digits')
  await page.getByLabel('Phone').fill('123456')
  await page.locator('#countyDistrict').fill('K')
  await expectRefusalAt(page, 'countyDistrict', 'Please select a value from auto complete')
  await page.keyboard.type('afalpani')
  await save(page)
  await expectMessage(page, 'the whole phone number')
  await page.getByLabel('Phone').fill('1234567')
  await page.locator('#cityVillage').fill('khet')
  await expect(page.getByRole('listbox').getByRole('option')).toHaveText([
    'Mallakhet, Kafalpani',
    'Tallakhet, Kafalpani',
  ])
  await page.keyboard.press('Enter')
  await page.getByLabel('Enter ID').check()
  await expect(page.locator('#registrationNumber')).toBeFocused()
  await page.keyboard.type('200900')
  await save(page)
  await expectMessage(page, 'ZAN200900 is already in use')
  await page.getByLabel('Prefix').selectOption('VIL')

  await page.getByRole('button', { name: 'Relationships' }).click()
  await page.getByLabel('Relationship Type').selectOption('Parent')
  await page.getByLabel('Enter Name/ ID').first().fill('ZAN201344')
  await page.getByLabel('Relationship Type').last().focus()
  await page.getByLabel('Relationship Type').last().selectOption('Doctor')
  await expect(page.getByText(/Meera, \d+, Female/)).toBeVisible()
  await page.getByPlaceholder('Enter a name').fill('Prak')
  await page.getByRole('option', { name: /Prakash Dhami/ }).click()
  await page.getByRole('button', { name: 'Death' }).click()
  await page.getByLabel('Date of death').fill('2026-12-01')
  await expect(page.getByLabel('The patient has died')).toBeDisabled()
  await page.getByLabel('Date of death').fill('1950-02-01')
  await expectRefusalAt(page, 'deathDate', /or later/)
  await page.getByLabel('Date of death').fill('2026-12-01')
  await expectRefusalAt(page, 'causeOfDeath', /select/)
  await page.getByLabel('Cause of death').selectOption('Accident')
  await page.getByLabel('Time of birth').fill('06:30')

  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new Error('Permission denied'))
  })
  const alerts: string[] = []
  page.on('dialog', alert => alert.accept().then(() => alerts.push(alert.message())))
  for (const attempt of [1, 2]) {
    await page.getByRole('button', { name: 'Take a photo' }).click()
    await expect.poll(() => alerts).toEqual(Array(attempt).fill(expect.stringContaining('Could not get access')))
  }

  // A double press removes one row, not the one that takes its place as well.
  for (const type of ['Spouse', 'Sibling']) await page.getByLabel('Relationship Type').last().selectOption(type)
  await page.getByRole('button', { name: 'Remove this relationship' }).nth(-2).dblclick()
  // Saved at once, while the patient of this number is still being looked for.
  await page.getByPlaceholder('Name or ID').nth(-2).fill('ZAN201344')
  await save(page)
  await expect(page.locator('#patientIdentifierValue')).toHaveText('VIL200900')
  await expect(page.locator('.relationship.saved')).toHaveText([
    'ParentMeera Kunwar',
    'Doctordoctor',
    'SiblingMeera Kunwar',
  ])
  await expect(page.getByLabel('Cause of death').locator(':checked')).toHaveText('Accident')
  await expect(page.getByLabel('Time of birth')).toHaveValue('06:30')
  await expect(page.locator('#cityVillage')).toHaveValue('Mallakhet')
  await page.getByLabel('Date of birth').fill('2068-12-27')
  await expectRefusalAt(page, 'birthdate', /or earlier/)
  await page.getByLabel('Years').fill('34')
  await page.getByLabel('Years').clear()
  await expectRefusalAt(page, 'ageYears', /fill/)

  await page.getByLabel('Years').fill('34')
  await page.getByLabel('Time of birth').fill('07:30')
  await page.getByLabel('Cause of death').scrollIntoViewIfNeeded()
  const seenFrom = () => page.evaluate(() => Math.round(window.scrollY))
  const before = await seenFrom()
  await save(page)
  await expectMessage(page, 'Saved')
  await expect(page.getByRole('button', { name: 'Save', exact: true })).toBeFocused()
  expect([before > 100, await seenFrom()]).toEqual([true, before])

  // The key of "New patient" is lost while the page is busy. Whoever types on at once writes over nobody.
  await openNewPatient(page)
  await fillInPatient(page, 'Bina')
  await save(page)
  await expect(page.locator('#patientIdentifierValue')).toBeVisible()
  await page.keyboard.type('Tara')
  await expect(page.locator('#givenNameLocal')).toHaveValue('')
  await expect(page.locator('#givenName')).toHaveValue('Bina')
})
