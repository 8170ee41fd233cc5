import { typed } from './day/typed'
import { platforms } from './platforms'
import { expect, test } from './sandbox'
import { changePassword, expectLauncher, expectStatus, logIn, logOut, reachLauncher, synchronise } from './steps'

for (const platform of platforms) {
  test(`from a new ${platform.name} to the launcher, and next morning in a village`, async ({
    context,
    page,
    sandbox,
  }) => {
    test.slow()
    const { faults, journal } = sandbox.server
    const exceptions: Error[] = []
    context.on('weberror', exception => exceptions.push(exception.error()))
    const location = page.getByRole('combobox', { name: 'Location' })
    const lastSync = page.getByText('Last Successful Sync Time : ')

    await test.step('set-up, a login with a one-time password, and the first download', async () => {
      await page.goto(platform.firstPage(sandbox))
      await platform.unpack(page)
      await logIn(page, 'visitor', 'Visitor123', 'Village Clinic')
      const sendEncounters = faults.hold('*/events/encounter')
      // As much as an open keyboard leaves of the page.
      await page.setViewportSize({ width: 1280, height: 380 })
      await page.getByLabel('One-time password').fill('654321')
      await page.getByRole('button', { name: 'Continue' }).click()
      await expect(page.getByText('This one-time password is wrong')).toBeInViewport()
      await expect(page.getByLabel('One-time password')).toBeFocused()
      await page.keyboard.type('123456')
      await page.setViewportSize({ width: 1280, height: 800 })
      await page.keyboard.press('Enter')
      await expect(page.getByText(/^[1-9]\d* out of [1-9]\d* events synced/)).toBeVisible()
      sendEncounters()
      await reachLauncher(page)
      await expect(page.getByRole('banner')).toContainText('Lhamu Bhotia')
      await expectStatus(page, 'Data Synced Successfully')
    })

    await test.step('a synchronisation by hand', async () => {
      const before = await lastSync.innerText()
      const goOn = faults.hold('*/events/patient')
      await synchronise(page, 'Sync in Progress...')
      await expect(page.getByRole('button', { name: 'Sync' })).toBeDisabled()
      goOn()
      await expectStatus(page, 'Data Synced Successfully')
      await expect(lastSync).not.toHaveText(before)
    })

    await test.step('another location for the day', async () => {
      await Promise.all([page.waitForEvent('load'), location.selectOption({ label: 'Ward 7' })])
      await page.getByRole('button', { name: 'Account' }).click()
      await expect(page.getByRole('listitem').filter({ hasText: 'Ward 7' })).toBeVisible()
      await expect(page.getByRole('button', { name: 'Delete app and data' })).toHaveCount(
        platform.name === 'browser app' ? 1 : 0,
      )
      await page.keyboard.press('Escape')
      expect(await page.evaluate(() => localStorage.getItem('currentDbName'))).toBe('"Village Clinic_db"')
    })

    await test.step('a failure stands in the error log until the server has it', async () => {
      const before = await lastSync.innerText()
      faults.add({
        request: '*/identifiertype',
        status: 500,
        times: 1,
        body: { error: { message: `No room for ${typed.drug}`, detail: 'at line 7' } },
      })
      await synchronise(page, 'Sync Failed')
      await page.reload()
      await expectStatus(page, 'Sync Failed')
      await expect(lastSync).toHaveText(before)
      await page.getByRole('link', { name: 'Error logs' }).click()
      const row = page.getByRole('row').filter({ hasText: 'identifiertype' })
      await expect(row).toContainText('500')
      await expect(row).toContainText(JSON.stringify(`No room for ${typed.drug}`))
      const isCutOff = () => row.locator('pre').evaluate(trace => trace.scrollHeight > trace.clientHeight)
      expect(await isCutOff()).toBe(true)
      await row.getByRole('button', { name: 'More' }).click()
      expect(await isCutOff()).toBe(false)
      await page.getByRole('link', { name: 'Home' }).click()
      await synchronise(page, 'Data Synced Successfully')
      await expect(page.getByRole('link', { name: 'Error logs' })).toBeHidden()
      expect(journal.sentTo('/log/')).toHaveLength(1)
    })

    await test.step('the next person logs in and changes her password', async () => {
      await logOut(page)
      await expect(location).toHaveValue('Village Clinic')
      await location.fill('Vil')
      await expect(page.getByRole('option', { name: 'Village Clinic' })).toContainText('ready on this device')
      await logIn(page, 'nurse', 'Nurse123', 'Village Clinic')
      await expectLauncher(page)
      await page.goto(new URL('#/changePassword', page.url()).href)
      await expect(page.getByText('It has at least 8 characters.')).toBeVisible()
      await changePassword(page, 'Nurse123', 'Village456')
      await expect(page.getByText('Your password has been changed.')).toBeVisible()
      await page.getByRole('button', { name: 'Cancel' }).click()
      await logOut(page)
      await logIn(page, 'nurse', 'Village456', 'Village Clinic')
      await expectLauncher(page)
    })

    await test.step('next morning the server is gone', async () => {
      await page.close()
      await platform.leaveHospital(sandbox)
      const morning = await context.newPage()
      await morning.goto(platform.firstPage(sandbox))
      await logIn(morning, 'doctor', 'Doctor123', 'Village Clinic')
      await expect(morning.getByText('only the person who last logged in on this device can log in')).toBeVisible()
      await morning.getByLabel('Language').selectOption('fr')
      await morning.getByLabel('Nom d’utilisateur').fill('nurse')
      await morning.getByLabel('Mot de passe').fill('Village456')
      await morning.keyboard.press('Enter')
      // A text of the implementation, in a language that this device has never shown.
      await expect(morning.getByRole('link', { name: 'Clinique' })).toBeVisible()
      await synchronise(morning, 'Vous pouvez continuer à travailler')
      await expect(morning.getByText('Données synchronisées')).toBeHidden()
    })
    expect(exceptions).toEqual([])
  })
}

test('the online client logs in at the server, opens the clinical page, and keeps no password', async ({
  page,
  sandbox,
}) => {
  await page.route('**/clinical/index.html', route =>
    route.fulfill({ contentType: 'text/html', body: '<h1>Patients</h1>' }),
  )
  await page.goto(`${sandbox.address}/online/home/index.html`)
  await expect(page.getByLabel('Language').getByRole('option', { name: 'fr' })).toBeAttached()
  await logIn(page, 'doctor', 'Doctor123')
  await expect(page).toHaveURL(`${sandbox.address}/online/clinical/index.html`)
  expect(
    await page.evaluate(async () => [localStorage.getItem('LoginInformation'), await indexedDB.databases()]),
  ).toEqual([null, []])
  await page.goto(`${sandbox.address}/online/home/index.html`)
  await expect(page.getByRole('heading', { name: 'Patients' })).toBeVisible()
})
