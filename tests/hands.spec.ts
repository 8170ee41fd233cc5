import type { Locator, Page } from '@playwright/test'
import { expectPatientList, openPatient } from './clinicalSteps'
import { newEncounters, told } from './consultation/records'
import { addTemplate, openBoard, openConsultation, save } from './consultation/steps'
import { box, button, group, list, press } from './roles'
import { expect, test } from './sandbox'
import { field, form, newLines } from './treatment/steps'

/** Puts a longer name before those that the server lists, as hospitals have them. */
async function listBefore(page: Page, address: RegExp, name: string) {
  await page.route(address, async route => {
    const response = await route.fetch()
    const { results } = await response.json()
    const longer = { ...results[0], uuid: 'longer', name, display: name }
    await route.fulfill({ response, json: { results: [longer, ...results] } })
  })
}

const center = async (target: Locator) => {
  await target.scrollIntoViewIfNeeded()
  const { x = 0, y = 0, width = 0, height = 0 } = (await target.boundingBox()) ?? {}
  return [x + width / 2, y + height / 2] as const
}

/** Both taps go to one place, whatever the first has moved there. */
async function tapTwice(target: Locator) {
  const place = await center(target)
  for (const _ of [1, 2]) await target.page().touchscreen.tap(...place)
}

/** Whether large letters, as people set them on a tablet, leave no room for the year. */
const isCutOff = (date: Locator) =>
  date.evaluate((input: HTMLElement) => {
    const { style } = document.documentElement
    style.fontSize = '150%'
    const { width } = input.getBoundingClientRect()
    input.style.cssText = 'flex: none; width: max-content'
    const needed = input.getBoundingClientRect().width
    input.style.cssText = style.fontSize = ''
    return width < needed
  })

type Place = { readonly x: number; readonly y: number }

const HANDS = {
  'the keyboard': {
    enter: (input: Locator, position?: Place) => input.click({ position }),
    leave: (input: Locator) => input.press('Tab'),
    twice: async (target: Locator) => {
      await target.focus()
      for (const key of ['Enter', 'Enter']) await target.page().keyboard.press(key)
    },
    /** Enter would submit the form around the box. */
    tickTwice: (box: Locator) => box.dblclick(),
  },
  'a finger': {
    enter: (input: Locator, position?: Place) => input.tap({ position }),
    leave: async (input: Locator) => {
      const page = input.page()
      await page.getByRole('heading').last().tap()
    },
    twice: tapTwice,
    tickTwice: tapTwice,
  },
}

for (const [name, { enter, leave, twice, tickTwice }] of Object.entries(HANDS))
  test.describe(`by ${name}`, () => {
    test.use({ hasTouch: name === 'a finger', viewport: { width: 800, height: 1280 } })

    test('whole names and double presses record what they say', async ({ page, sandbox }) => {
      const { identifier, uuid } = sandbox.server.hospital.population.at(1)
      const encounters = newEncounters(sandbox.server, uuid)
      const type = async (input: Locator, text: string) => {
        await input.focus()
        await page.keyboard.type(text)
      }

      await test.step('at the login', async () => {
        await listBefore(page, /tags=Login/, 'Old OPD')
        await page.goto(`${sandbox.address}/online/home/index.html`)
        await type(page.getByLabel('User name'), 'doctor')
        await type(page.getByLabel('Password'), 'Doctor123')
        const location = list(page, 'Location')
        await type(location, 'OPD')
        await page.keyboard.press('Enter')
        await expect(location).toHaveValue('OPD')
        // With a slip over it, nobody is logged in at the one before.
        await location.fill('Wrad 7')
        for (const key of ['Enter', 'Enter']) await location.press(key)
        await expect(location).toHaveValue('Wrad 7')
        await location.fill('Ward 7')
        await leave(location)
        await twice(button(page, 'Log in'))
        await expectPatientList(page)
      })

      await test.step('on behalf of a colleague', async () => {
        await press(page, 'Ward 7')
        const colleague = list(page, 'Enter on behalf')
        await type(colleague, 'Hema')
        await twice(button(page, 'OK'))
        await expect(colleague).toBeVisible()
        // The whole name is still looked up when "OK" is pressed.
        await type(colleague, ' Rawal')
        await press(page, 'OK')
        await expect(page.getByText('You are recording on behalf of Hema Rawal.')).toBeVisible()
      })

      await openPatient(page, identifier)
      await openConsultation(page)

      await test.step('in a template', async () => {
        await addTemplate(page, 'Chronic Care Review')
        await type(list(page, 'New Symptoms'), 'Fever')
        await leave(list(page, 'New Symptoms'))
        const worry = list(page, 'Main Worry')
        await type(worry, 'Losing')
        await leave(worry)
        await expect(page.getByText('Choose an answer from the list')).toBeVisible()
        await type(worry, ' Work')
        await page.keyboard.press('Enter')
        await twice(button(group(page, 'Left Foot'), 'Numb'))
        expect(await isCutOff(box(page, 'Last Meal'))).toBe(false)
      })

      await test.step('in a form', async () => {
        await addTemplate(page, 'Case History')
        const complaint = list(page, 'Chief Complaint')
        await type(complaint, 'Fev')
        await leave(complaint)
        await expect(complaint).toHaveValue('')
        await type(complaint, 'Fever')
        await page.keyboard.press('Enter')
        await expect(complaint).toHaveValue('Fever')
        // The second takes the place of the first.
        await enter(complaint)
        await page.keyboard.type('Cough')
        await leave(complaint)
        // A second press puts the caret into the text.
        await enter(complaint)
        await enter(complaint, { x: 14, y: 14 })
        for (const key of ['x', 'Backspace']) await page.keyboard.press(key)
        await leave(complaint)
        await twice(button(group(page, 'Allergies Known'), 'No'))
      })

      await test.step('on the medication tab', async () => {
        await openBoard(page, 'Medication')
        await listBefore(page, /\/drug\?/, 'Amlodipine 5 mg + Atenolol 50 mg Tablet')
        const drugName = field(page, 'Drug Name')
        await type(drugName, 'Atenolol')
        await leave(drugName)
        await expect(form(page).getByText('Choose a drug from the list')).toBeVisible()
        await type(drugName, ' 50 mg Tablet')
        await leave(drugName)
        await expect(drugName).toHaveValue('Atenolol 50 mg Tablet (Tablet)')
        await press(form(page), 'Clear')
        await type(drugName, 'Atenolol 50 mg Tablet')
        await page.getByRole('option', { name: 'Atenolol' }).first().waitFor()
        await page.keyboard.press('Enter')
        await twice(button(form(page), 'SOS'))
        await type(field(page, 'Dose'), '1')
        await field(page, 'Frequency').selectOption('Twice a day')
        await type(field(page, 'Duration'), '5')
        await twice(button(form(page), 'Add'))
        await expect(newLines(page)).toHaveCount(1)
        await press(page, 'Change Duration')
        const drug = newLines(page).getByRole('checkbox')
        // By its words, and right after it another by the box itself.
        await tickTwice(page.locator('#new-drug-orders').getByText('All', { exact: true }))
        await expect(drug).not.toBeChecked()
        await tickTwice(drug)
        await expect(drug).toBeChecked()
        await type(page.locator('.bulk-duration .num'), '14')
        await press(page, 'Update')
      })

      await save(page)
      const [encounter] = encounters()
      expect(encounter && told(encounter).values).toEqual(
        expect.arrayContaining([
          'Allergies Known: false',
          'Chief Complaint: Cough',
          'Left Foot: Numb',
          'Main Worry: Losing Work',
          'New Symptoms: Fever',
        ]),
      )
      expect(encounter?.drugOrders).toMatchObject([
        { drug: { name: 'Atenolol 50 mg Tablet' }, dosingInstructions: { asNeeded: true, dose: 1 }, duration: 14 },
      ])
      expect(encounter?.providers).toMatchObject([{ name: 'Hema Rawal' }])
    })
  })
