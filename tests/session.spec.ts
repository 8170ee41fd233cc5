import { expect, test } from './sandbox'
import { logIn, logOut, loseServer, reachLauncher } from './steps'

test('a nurse logs in with the server and without it, and again when the server has ended the session', async ({ page, sandbox }) => {
  await page.goto(sandbox.address)
  await logIn(page, 'nurse', 'wrong')
  await expect(page.getByText('The user name or the password is wrong')).toBeVisible()
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)

  sandbox.server.hospital.sessions.clear()
  await page.getByRole('button', { name: 'Sync' }).click()
  await expect(page).toHaveURL(/#\/login$/)
  await logIn(page, 'nurse', 'Nurse123')
  await expect(page.getByRole('link', { name: 'Clinical' })).toBeVisible()

  loseServer(sandbox.server)
  await logOut(page)
  await logIn(page, 'doctor', 'Doctor123')
  await expect(page.getByText('The user name or the password is wrong')).toBeVisible()
  await logIn(page, 'Nurse', 'Nurse123')
  await expect(page.getByRole('link', { name: 'Clinical' })).toBeVisible()
})

test('a visitor enters a one-time password, after a wrong one and one that has expired', async ({ page, sandbox }) => {
  const enterCode = async (code: string) => {
    await page.getByLabel('One-time password').fill(code)
    await page.getByRole('button', { name: 'Continue' }).click()
  }
  await page.goto(sandbox.address)
  await logIn(page, 'visitor', 'Visitor123')
  await enterCode('000000')
  await expect(page.getByText('This one-time password is wrong')).toBeVisible()
  sandbox.server.hospital.expireOneTimePasswords()
  await enterCode('123456')
  await expect(page.getByText('The one-time password has expired')).toBeVisible()

  await logIn(page, 'visitor', 'Visitor123')
  await page.getByRole('button', { name: 'Send a new one-time password' }).click()
  await expect(page.getByText('A new one-time password has been sent')).toBeVisible()
  await enterCode('123456')
  await reachLauncher(page)
})

test('the language changes while the page runs and stays for the next; an exception is told once and sent to the server', async ({ page, sandbox }) => {
  await page.goto(sandbox.address)
  await page.getByLabel('Language').selectOption('fr')
  await expect(page.getByRole('heading', { name: 'Se connecter' })).toBeVisible()
  await page.getByLabel('Langue').selectOption('en')
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)

  await page.evaluate(() => {
    setTimeout(() => {
      throw new TypeError('dose is undefined')
    })
    void Promise.reject(new TypeError('dose is undefined'))
  })
  await expect(page.getByText('TypeError: dose is undefined')).toHaveCount(1)
  await page.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Sync' }).click()
  await expect.poll(() => sandbox.server.journal.sentTo('/log/').length).toBeGreaterThan(0)
  await expect(page.getByRole('link', { name: 'Clinical' })).toBeVisible()
})
