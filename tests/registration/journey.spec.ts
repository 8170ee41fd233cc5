import type { Locator, Page } from '@playwright/test'
import { pause } from '../../app/common/util/calls/pause'
import { FOR_JOURNEYS, findChromium } from '../../tools/chromium'
import { platforms } from '../platforms'
import { watchPrinter } from '../printer'
import { expect, test } from '../sandbox'
import { loseServer } from '../steps'
import {
  CAMERA,
  expectMessage,
  fillInPatient,
  openNewPatient,
  openRegistration,
  print,
  save,
  search,
  setUp,
} from './steps'

test.use({
  launchOptions: { executablePath: findChromium(), args: [...FOR_JOURNEYS, ...CAMERA] },
  deviceScaleFactor: 1.5,
})

const COMES = 'The number comes with the next sync'

/** Fails for what the Tab key doesn't reach. */
async function tabTo(page: Page, target: Locator, key = 'Tab') {
  const hasFocus = () => target.evaluate(element => element === document.activeElement)
  for (let presses = 0; presses < 40 && !(await hasFocus()); presses++) await page.keyboard.press(key)
  await expect(target).toBeFocused()
}

async function registerByKeyboard(page: Page) {
  const { keyboard } = page
  const type = (target: Locator, text: string) => tabTo(page, target).then(() => keyboard.type(text))
  const press = (name: string, key?: string) =>
    tabTo(page, page.getByRole('button', { name, exact: true }), key).then(() => keyboard.press('Enter'))
  await tabTo(page, page.getByRole('link', { name: 'New patient' }), 'Shift+Tab')
  await keyboard.press('Enter')
  await expect(page.locator('#givenNameLocal')).toBeFocused()
  await press('Take a photo', 'Shift+Tab')
  await expect(page.locator('video')).not.toHaveJSProperty('videoWidth', 0)
  await press('Click Photo')
  await press('Confirm Photo')
  await type(page.locator('#givenName'), 'Tara')
  await type(page.locator('#familyName'), 'Negu')
  await type(page.getByLabel('Caste is the same'), ' ')
  await type(page.getByLabel('Gender'), 'F')
  await type(page.getByLabel('Years'), '34')
  await type(page.getByRole('combobox', { name: 'Village' }), 'Banj')
  await expect(page.getByRole('option', { name: 'Banjkot, Rampur' })).toBeVisible()
  await keyboard.press('Enter')
  await type(page.getByLabel('Phone'), '555 0101')
  await type(page.getByLabel("Father's or husband's name"), 'Mohan')
  await type(page.getByLabel('Below the poverty line'), ' ')
  await type(page.getByLabel('Ration card number'), 'R-17')
  await press('More about the person')
  await type(page.getByLabel('Occupation'), 'Farmer')
  await type(page.getByLabel('Distance from the hospital'), '2.05')
  await keyboard.press('Enter')
}

for (const platform of platforms) {
  test(`a day at the desk without a network, on the ${platform.name}`, async ({ context, page, sandbox }) => {
    test.slow()
    const { hospital, journal } = sandbox.server
    const exceptions: Error[] = []
    context.on('weberror', exception => exceptions.push(exception.error()))
    const nextSheet = await watchPrinter(context)
    const printed = (option: string) => print(page, option).then(nextSheet)
    await setUp(page, sandbox, platform)
    const waysBack = loseServer(sandbox.server)
    await openRegistration(page)

    await test.step('registers by keyboard, and corrects', async () => {
      await registerByKeyboard(page)
      await expect(page.locator('#patientIdentifierValue')).toHaveText(COMES)
      await expect(page.getByLabel('Ration card number')).toBeDisabled()
      await expect(page.getByLabel('Caste', { exact: true })).toHaveValue('Negu')
      await page.locator('#familyName').fill('Negi')
      await page.getByRole('button', { name: 'Save and enter visit details' }).click()
    })

    await test.step('enters the visit', async () => {
      const fee = page.getByRole('textbox', { name: 'Registration Fee' })
      await expect(page.getByText('Tara Negi')).toBeVisible()
      await expect(fee).toBeFocused()
      await save(page)
      await expectMessage(page, 'A form has errors')
      await expect(fee).toHaveAttribute('aria-invalid', 'true')
      await fee.fill('10')
      await page.getByRole('textbox', { name: 'Weight' }).first().fill('51')
      await page.getByRole('textbox', { name: 'Pulse' }).fill('72')
      await page.keyboard.press('Enter')
      expect((await printed('Print the visit paper')).text).toMatch(/Weight\s+51/)
      await expectMessage(page, 'A form has errors')
      await save(page)
      await expectMessage(page, 'Saved')
      await expect(page.locator('.visit-section', { hasText: 'Latest values' })).toContainText('72')
    })

    await test.step('prints every card, without a number yet', async () => {
      for (const option of ['Print the card', 'Print the card with a barcode', 'Print the card in Hindi']) {
        const { text, pictures } = await printed(option)
        expect(text, option).toMatch(/(?=.*Tara Negi)(?=.*Banjkot)(?=.*____)/s)
        expect(pictures, option).toEqual({ logo: expect.any(Number), portrait: 180 })
        expect(pictures.logo).toBeGreaterThan(0)
      }
      await expect(page.locator('.messages')).not.toContainText('Incorrect Configuration')
    })

    await test.step('finds her by name, village and phone', async () => {
      await page.getByRole('link', { name: 'Search' }).click()
      for (const [label, text] of Object.entries({ Name: 'tara neg', Village: 'banjk', Phone: '555 01' })) {
        await search(page, label, text)
        await expect(page).toHaveURL(new RegExp(`=${encodeURIComponent(text)}$`))
        await expect(
          page.getByRole('row', { name: /Not Assigned Tara Negi 555 0101 F 34 Banjkot Rampur/ }),
        ).toBeVisible()
      }
      await page.getByRole('link', { name: 'Not Assigned' }).click()
    })

    await test.step('after a synchronisation the server has it all once, and the card has its number', async () => {
      await expect(page.locator('#patientIdentifierValue')).toHaveText(COMES)
      for (const takeBack of waysBack) takeBack()
      await page.getByRole('button', { name: 'Sync' }).click()
      await expect(page.locator('#patientIdentifierValue')).toHaveText('ZAN700001')
      const card = await printed('Print the card with a barcode')
      expect([card.text.includes('ZAN700001'), Number(card.pictures.barcode) > 200]).toEqual([true, true])
      const uuid = hospital.patients.ownerOf('ZAN700001') ?? ''
      const { attributes = [], preferredAddress } = hospital.patients.find(uuid)?.person ?? {}
      expect(
        Object.fromEntries(attributes.map(({ attributeType, value }) => [attributeType.display, value])),
      ).toMatchObject({
        caste: 'Negu',
        distanceFromCenter: '2.05',
        occupation: { display: 'Farmer' },
        rationCard: 'R-17',
      })
      expect([preferredAddress?.countyDistrict, hospital.patients.pictures.has(uuid)]).toEqual(['Rampur', true])
      expect(['patientprofile', 'zanvikencounter'].map(path => journal.sentTo(path).length)).toEqual([1, 1])
    })
    expect(exceptions).toEqual([])
  })

  test(`the keys of "Save" and "New patient" lead to the next patient at any pace, on the ${platform.name}`, async ({
    context,
    page,
    sandbox,
  }) => {
    await setUp(page, sandbox, platform)
    await openRegistration(page)
    await openNewPatient(page)
    const browser = await context.newCDPSession(page)
    const pressAlt = async (letter: string) => {
      const key = { modifiers: 1, key: letter, windowsVirtualKeyCode: letter.toUpperCase().charCodeAt(0) }
      await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key, text: letter, unmodifiedText: letter })
      await browser.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
    }
    const saveAndGoOn = async (pace: number) => {
      await pressAlt('s')
      await pause(pace)
      await pressAlt('n')
      await expect(page.locator('#givenName')).toHaveValue('')
      await expect(page.locator('#givenNameLocal')).toBeFocused()
    }
    const paces = [0, 40, 80, 160, 320]
    for (const pace of paces) {
      await fillInPatient(page, 'Bina')
      await saveAndGoOn(pace)
    }
    await fillInPatient(page, 'Tara')
    await page.getByRole('button', { name: 'Save and enter visit details' }).click()
    await page.getByRole('textbox', { name: 'Registration Fee' }).fill('10')
    await page.getByRole('textbox', { name: 'Pulse' }).fill('72')
    await saveAndGoOn(20)
    await pressAlt('f')
    await search(page, 'Name', 'Bina')
    await expect(page.getByRole('row', { name: 'Bina' })).toHaveCount(paces.length)
  })
}
