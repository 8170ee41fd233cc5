import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from '@playwright/test'
import type { NativeObjects } from '../app/common/offline/store/tablet/nativeObjects'
import { createServer, type SandboxServer } from '../sandbox/server'

const hospital = 'https://hospital.example'
const V1 = `${hospital}/openmrs/ws/rest/v1`
const pixel = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=='

interface Question {
  readonly method?: string
  readonly headers?: Record<string, string>
  readonly body?: string
  readonly withCookies?: boolean
  readonly synchronous?: boolean
}

declare global {
  interface Window {
    ask(url: string, question?: Question): Promise<[status: number, text: string]>
    heardOf: string[]
  }
}

/** A packaged page that asks the server as soon as it runs, and hears of the shell early and late. */
const pageScript = `
  heardOf = []
  document.addEventListener('deviceready', () => {
    heardOf.push('early')
    document.addEventListener('deviceready', () => heardOf.push('late'))
  })
  ask = (url, { method = 'GET', headers = {}, body, withCookies = false, synchronous = false } = {}) =>
    new Promise((answer, failed) => {
      const request = new XMLHttpRequest()
      request.open(method, url, !synchronous)
      request.withCredentials = withCookies
      for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
      request.onload = () => answer([request.status, request.responseText])
      request.onerror = () => failed(new Error('No answer from ' + url))
      request.send(body)
    })
  ask('${V1}/location').then(([status]) => heardOf.push(status))
`

let server: SandboxServer
let address: string
test.beforeAll(async () => {
  const tablet = mkdtempSync(join(tmpdir(), 'tablet-'))
  writeFileSync(
    join(tablet, 'index.html'),
    '<!doctype html><html><head></head><body><script defer src="./page.js"></script></body></html>',
  )
  writeFileSync(join(tablet, 'page.js'), pageScript)
  server = createServer({ patients: 3, tablet })
  address = await server.listen()
})
test.afterAll(() => server.close())

test.beforeEach(async ({ page }) => {
  await page.goto(`${address}/android_asset/www/index.html`)
  await page.waitForFunction(() => window.heardOf?.length === 3)
})

test('a packaged page runs under the shell, and reaches the server by any host from its first request', async ({
  page,
}) => {
  expect(new Set(await page.evaluate(() => window.heardOf))).toEqual(new Set([200, 'early', 'late']))
  const other = await page.evaluate(() => window.ask('https://10.0.0.7/zanvik/favicon.ico', { method: 'HEAD' }))
  expect(other).toEqual([200, ''])
})

test('native objects answer at once, and keep what they are given for this tablet alone', async ({ page, browser }) => {
  const readConfig = () => {
    const { AndroidConfigDbService, AppUpdateService } = window as unknown as Pick<
      NativeObjects,
      'AndroidConfigDbService' | 'AppUpdateService'
    >
    return [AppUpdateService.getVersion(), JSON.parse(AndroidConfigDbService.getConfig('home') ?? 'null')?.value]
  }
  await page.evaluate(() => {
    const { AndroidOfflineService, AndroidConfigDbService } = window as unknown as NativeObjects
    AndroidOfflineService.init(AndroidOfflineService.initSchema('metaData'))
    AndroidConfigDbService.insertConfig('home', '{"app.json":{}}', null)
  })
  await page.reload()
  expect(await page.evaluate(readConfig)).toEqual([0.89, { 'app.json': {} }])

  const other = await (await browser.newContext()).newPage()
  await other.goto(`${address}/android_asset/www/index.html`)
  expect(await other.evaluate(readConfig)).toEqual([0.89, undefined])
  await other.context().close()
})

test('a tablet whose databases went with an earlier sandbox begins anew, and only such a one', async ({
  page,
  context,
}) => {
  const hostAfterReload = async () => {
    await page.reload()
    await page.waitForFunction(() => window.heardOf?.length === 3)
    return page.evaluate(() => localStorage.getItem('host'))
  }
  await page.evaluate(() => localStorage.setItem('host', 'hospital.example'))
  expect(await hostAfterReload()).toBe('hospital.example')

  await context.addCookies([{ name: `sandbox${new URL(address).port}`, value: 'of yesterday', url: address }])
  expect(await hostAfterReload()).toBeNull()
})

test('cookies go along only when the page sends them, and pictures come', async ({ page }) => {
  const Authorization = `Basic ${Buffer.from('nurse:Nurse123').toString('base64')}`
  const asked = await page.evaluate(
    async ([V1 = '', Authorization = '']) => {
      await window.ask(`${V1}/session?v=custom:(uuid)`, {
        withCookies: true,
        headers: { Authorization, 'Disable-WWW-Authenticate': 'true' },
      })
      const user = `${V1}/user?username=nurse`
      const answers = [{ withCookies: true }, {}, { withCookies: true, synchronous: true }].map(question =>
        window.ask(user, question),
      )
      return (await Promise.all(answers)).map(([status]) => status)
    },
    [V1, Authorization],
  )
  expect(asked).toEqual([200, 401, 200])

  const width = await page.evaluate(
    async ([V1 = '', hospital = '', pixel = '']) => {
      const body = JSON.stringify({ content: `,${pixel}`, format: 'png' })
      const [, answer] = await window.ask(`${V1}/zanvikcore/visitDocument/uploadDocument`, {
        method: 'POST',
        withCookies: true,
        body,
      })
      const picture = new Image()
      picture.src = `${hospital}/document_images/${JSON.parse(answer).url}`
      await picture.decode()
      return picture.naturalWidth
    },
    [V1, hospital, pixel],
  )
  expect(width).toBe(1)
})
