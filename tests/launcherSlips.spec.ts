import { platforms } from './platforms'
import { expect, test } from './sandbox'
import { logIn } from './steps'

const link = { extensionPointId: 'org.zanvik.home.dashboard', type: 'link', url: '../registration/index.html#/search' }
const links = {
  desk: { ...link, label: 'Desk', icon: 'fa-usr' },
  bedside: { ...link, label: 'Bedside', icon: 'fa-stethoscope', requiredPrivilege: 'app:clinical' },
  ward: { ...link, label: 'Ward', icon: 'fa-bed', requiredPrivilege: 'app:wrd' },
}

for (const platform of platforms) {
  test(`the launcher of the ${platform.name} names an icon and a privilege that don't exist, and no other`, async ({
    page,
    sandbox,
  }) => {
    const body = { 'extension.json': links }
    sandbox.server.faults.add({ request: '*/home/home.json', status: 200, body })
    await page.goto(platform.firstPage(sandbox))
    await platform.unpack(page)
    // Who lacks the privilege for the bedside, too.
    await logIn(page, 'clerk', 'Clerk123')
    await page.getByRole('button', { name: 'OK' }).click({ timeout: 60_000 })
    await expect(page.getByRole('link')).toHaveText(['Desk'])
    await expect(page.locator('.messages')).toContainText('no privilege "app:wrd"', { timeout: 20_000 })
    expect((await page.locator('.messages').innerText()).match(/There is no .*/g)).toEqual([
      'There is no icon "fa-usr", in home/extension.json: desk.icon',
      'There is no privilege "app:wrd", in home/extension.json: ward.requiredPrivilege',
    ])
  })
}
