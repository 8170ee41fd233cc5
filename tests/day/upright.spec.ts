/*
 * Walks through the app in French on the first platform, with the screen held upright: two
 * patients are registered and corrected, then one of them is examined and given drugs, and her
 * dashboard is read. The helpers fill in forms, while the steps decide when to save, because some
 * savings are meant to be refused. The server is lost in the middle of the first step and is not
 * brought back, so what follows has to work without it. The later steps use the patient Rosa whom
 * the first one leaves behind.
 */
import type { Page } from '@playwright/test'
import { platforms } from '../platforms'
import { press } from '../roles'
import { expect, test } from '../sandbox'
import { fillInLogin, loseServer } from '../steps'

test.use({ viewport: { width: 800, height: 1280 } })

/**
 * Buttons of the drug form are looked for inside it, because words such as "Accepter" also stand
 * on other boards.
 */
const entry = (page: Page) => page.locator('form.entry')

/**
 * The dose is passed in as a function because it can be given in two ways. It is called only after
 * the free name has been accepted, and before unit and duration are filled in.
 */
async function prescribe(page: Page, drug: string, fillInDose: () => Promise<unknown>) {
  await page.locator('#treatment-drugName').fill(drug)
  await press(entry(page), 'Accepter')
  await fillInDose()
  await page.locator('#treatment-doseUnits').selectOption('Tablet(s)')
  await page.locator('#treatment-duration').fill('5')
  await press(entry(page), 'Ajouter')
}

test('a mother and her baby, in French on an upright tablet, from the desk to the prescription', async ({
  page,
  sandbox,
}) => {
  test.setTimeout(300_000)
  const [tablet] = platforms
  // For savings that must succeed. Where a refusal or a question is expected, the button is
  // pressed directly.
  const saveRecord = async () => {
    await press(page, 'Enregistrer')
    await expect(page.locator('.messages')).toHaveText('Enregistré')
  }
  // The unit is the label of an age field, so "Jours" with "2" means two days and "Ans" with "26"
  // means 26 years. The sex is the same for both, which is wrong for Rosa and corrected below. The
  // form is left unsaved, so that the caller can add a parent first.
  const register = async (givenName: string, unit: string, age: string) => {
    await page.getByRole('link', { name: 'Nouveau patient' }).click()
    await page.locator('#givenName').fill(givenName)
    await page.locator('#familyName').fill('Quispe')
    await page.getByLabel('Sexe').selectOption('Masculin')
    await page.getByLabel(unit).fill(age)
    await page.locator('#cityVillage').fill('Un hameau')
    await page.getByLabel("Father's or husband's name").fill('Mohan')
  }
  const chooseParent = async (name: string) => {
    await page.getByText('Entourage', { exact: true }).click()
    await page.getByLabel('Type de lien').first().selectOption('Parent')
    await page.getByLabel('Nom ou numéro').first().fill(name)
    // Leaving the field ends the input of the name; the question of who is meant comes after it.
    await page.keyboard.press('Tab')
  }
  await page.goto(tablet?.firstPage(sandbox) ?? '')
  await tablet?.unpack(page)
  await fillInLogin(page, 'doctor', 'Doctor123')
  // The language is chosen before logging in, so from the next button on the labels are French.
  // Names of concepts and attributes, such as "Pulse", stay as they are.
  await page.getByLabel('Language').selectOption('fr')
  await press(page, 'Connexion')
  // Up to two minutes are allowed here, more than for an ordinary click.
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click({ timeout: 120_000 })

  await test.step('both are registered and corrected', async () => {
    await page.getByRole('link', { name: 'Enregistrement' }).click()
    await register('Bebe', 'Jours', '2')
    await chooseParent('Maya')
    const question = page.getByLabel('De qui s’agit-il ?')
    await expect(question).toBeVisible()
    // Saving with the question still open must be refused and lead the user back to it.
    await press(page, 'Enregistrer')
    await expect(question).toBeFocused()
    // Counted from 0, so this is the second entry of the list.
    await question.selectOption({ index: 1 })
    // Lost only after the question has been answered. Registering, correcting, searching and
    // prescribing must now do without the server.
    loseServer(sandbox.server)
    await press(page, 'Enregistrer')
    await expect(page.locator('#patientIdentifierValue')).toBeVisible()
    await page.locator('#givenName').fill('Bébé')
    await press(page, 'Enregistrer')
    await register('Rosa', 'Ans', '26')
    await press(page, 'Enregistrer')
    await expect(page.locator('#patientIdentifierValue')).toBeVisible()
    await page.getByLabel('Sexe').selectOption('Féminin')
    await chooseParent('Maya')
    await press(page, 'Enregistrer')
    // This time the link is not clarified but removed. The name field has to be empty again before
    // the saving that must succeed.
    await press(page, 'Retirer ce lien')
    await expect(page.getByLabel('Nom ou numéro')).toHaveValue('')
    await saveRecord()
    await page.getByRole('link', { name: 'Rechercher' }).click()
    // Matched exactly, since "Nom" is also the beginning of other labels.
    await page.getByLabel('Nom', { exact: true }).fill('Rosa Quispe')
    await page.keyboard.press('Enter')
    const found = page.locator('.search-results tbody')
    // A ratio of 1 asks for the whole element: on a screen 800 wide no column of the result may be
    // cut off at the side.
    for (const text of ['Féminin', 'Un hameau', 'Enregistré le', 'Tableau de bord'])
      await expect(found.getByText(text)).toBeInViewport({ ratio: 1 })
  })

  await test.step('vitals, a diagnosis and three drugs, of which one is stopped', async () => {
    await page.goto(page.url().replace(/registration\/.*/, 'clinical/index.html'))
    await page.locator('#patientIdentifier').fill('Rosa Quispe')
    await press(page, 'Rechercher')
    await page.getByRole('banner').getByRole('button', { name: 'Consultation' }).click()
    await page.getByRole('textbox', { name: 'Pulse' }).fill('88')
    await press(page, 'Diagnostic')
    const diagnosis = page.locator('.new-diagnosis').first()
    await diagnosis.locator('input').fill('Piqûre')
    // The order counts: the free text is accepted first, then its rank and its certainty are
    // chosen.
    for (const name of ['Accepter', 'Principal', 'Présumé']) await press(diagnosis, name)
    await press(page, 'Médicaments')
    const twiceADay = async () => {
      await page.locator('#treatment-dose').fill('1')
      await page.locator('#treatment-frequency').selectOption('Twice a day')
    }
    for (const drug of ['Miel', 'Gingembre']) await prescribe(page, drug, twiceADay)
    await prescribe(page, 'Sirop', async () => {
      await press(entry(page), 'Doses selon le moment de la journée')
      await expect(entry(page)).toContainText('0 signifie aucune dose')
      // The 0 for the afternoon is typed in and not left out. Together the three doses become
      // "1-0-2" on the dashboard.
      for (const [time, dose] of Object.entries({ morning: '1', afternoon: '0', evening: '2' }))
        await page.locator(`#treatment-${time}Dose`).fill(dose)
    })
    await press(page, 'Enregistrer')
    // The locator is evaluated anew at each use, so after the second saving it tells whether the
    // line has gone.
    const honey = page.locator('.drug-history').getByRole('listitem').filter({ hasText: 'Miel' })
    await press(honey, 'Arrêter')
    await press(page, 'Enregistrer')
    await expect(honey).toHaveCount(0)
  })

  await test.step('nobody asks on the way back, and the dashboard shows what is taken', async () => {
    // No dialog is answered here: the texts below must appear straight after the click.
    await page.getByTitle(/^Retour/).click()
    const main = page.getByRole('main')
    for (const text of ['Féminin, 26 ans', 'Piqûre', '88 /min', 'Gingembre', '1-0-2'])
      await expect(main).toContainText(text)
    // Comes after the texts that must be there. On a dashboard not yet drawn it would hold at once
    // and prove nothing.
    await expect(main).not.toContainText('Miel')
  })
})
