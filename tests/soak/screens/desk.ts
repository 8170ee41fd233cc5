/*
 * Plays a turn at the registration desk through the screens, from the launcher and back to it.
 * Each pass registers a newcomer or finds a known patient, may edit the form, and then records
 * visits or abandons an edit. Saved changes go through the ledger or the turn, while abandoned
 * ones are typed and never passed to a save.
 */
import type { Page } from '@playwright/test'
import { expect } from '../../expect'
import { fillInPatient, openNewPatient, openRegistration, save, search } from '../../registration/steps'
import { press } from '../../roles'
import { expectLauncher } from '../../steps'
import { newcomerOf } from '../facts'
import { height, middleName, requiredAtDesk } from './entries'
import type { Turn } from './turn'

const MOST_PATIENTS = 4
/**
 * The uuid is captured from the address, which matches only once it holds 36 hexadecimal digits
 * and dashes.
 */
const OF_A_PATIENT = /#\/patient\/([\da-f-]{36})/

const expectStored = (page: Page) => expect(page.locator('#patientIdentifierValue')).toBeVisible()

export async function workAtDesk(turn: Turn): Promise<void> {
  const { dice, ledger, page } = turn
  await openRegistration(page)
  let patient: string | undefined
  for (let left = dice.number(2, 3); left > 0; left--) {
    // The dice are thrown before the size is looked at, so a full ledger doesn't shift the later
    // throws.
    const isNew = dice.chance(0.4) && ledger.recorded.size < MOST_PATIENTS
    patient = isNew ? await register(turn) : await find(turn, turn.patientOtherThan(patient))
    if (dice.chance(0.5)) await edit(turn, patient)
    // Both ways start on the patient's form, where edit also stays, and end at the search, where
    // the next pass begins.
    await (dice.chance(0.6) ? recordVisit(turn, patient) : giveUpEdit(turn, patient))
  }
  await page.getByRole('link', { name: 'Home' }).click()
  await expectLauncher(page)
}

async function register({ ledger, page }: Turn): Promise<string> {
  // Taken first, because the middle name, the family name and the ledger's entry all use this
  // number.
  const change = ledger.numberFor()
  await openNewPatient(page)
  await fillInPatient(page, 'Asha')
  await page.getByLabel('Years').fill('34')
  await middleName.write(page, change, false)
  await page.locator('#familyName').fill(newcomerOf(change))
  // The uuid is known only after saving, so the action given to the ledger waits for the new
  // address and reads it there.
  const uuid = await ledger.register(change, newcomerOf(change), async () => {
    await save(page)
    await page.waitForURL(OF_A_PATIENT)
    return OF_A_PATIENT.exec(page.url())?.[1]
  })
  await expectStored(page)
  return uuid
}

async function find(turn: Turn, uuid: string): Promise<string> {
  const { page } = turn
  const { by, text } = turn.searchFor(uuid)
  await search(page, by, text)
  // A number leads to the patient at once.
  if (by === 'Name') await page.getByRole('row').filter({ hasText: text }).getByRole('link').first().click()
  await expectStored(page)
  // The hospital's older records lack it, and the form is not saved without.
  await page.getByLabel("Father's or husband's name").fill('Mohan')
  return uuid
}

async function edit(turn: Turn, patient: string): Promise<void> {
  await turn.save(patient, await turn.enter(patient, () => [middleName]), () => save(turn.page))
}

/** What is typed and not saved must turn up nowhere, least of all in the next patient's form. */
async function giveUpEdit(turn: Turn, patient: string): Promise<void> {
  await turn.enter(patient, () => [middleName])
  await turn.page.getByRole('link', { name: 'Search' }).click()
  await press(turn.page, "Don't save")
  await expect(turn.page.getByLabel('Patient ID')).toBeVisible()
}

async function recordVisit(turn: Turn, patient: string): Promise<void> {
  const { dice, ledger, page } = turn
  // The button both saves the form and leads to the visit, so it is pressed even when the list of
  // changes is empty, as in about seven of ten cases.
  await ledger.save(patient, await turn.enter(patient, () => (dice.chance(0.3) ? [middleName] : [])), async () => {
    await press(page, 'Save and enter visit details')
    await page.waitForURL(/\/visit$/)
  })
  for (let left = dice.number(1, 2); left > 0; left--) {
    const changes = await turn.enter(patient, () => [...requiredAtDesk, ...(dice.chance(0.6) ? [height] : [])])
    await turn.save(patient, changes, () => save(page))
  }
  await page.getByRole('link', { name: 'Search' }).click()
  await expect(page.getByLabel('Patient ID')).toBeVisible()
}
