/*
 * Checks the service against the real cookies and localStorage of the test page: platform, JSON
 * entries, and the login that is compared with a stored digest. Storage is emptied before each
 * test, while cookies stay, so a test that needs the platform cookie gone removes it itself.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { CookieStore } from '../page/browser/cookies'
import { PageEvents } from '../page/pageEvents'
import { buildConstants } from '../util/constants/constants'
import { OfflineService } from './offlineService'

const services = () => ({
  $zanvikCookieStore: new CookieStore(),
  constants: buildConstants(localStorage),
  pageEvents: new PageEvents(),
  storage: localStorage,
})
/**
 * Each call builds a new service, so what a test reads back comes from the cookie or the storage
 * and not from a field of the one that wrote it.
 */
const service = () => new OfflineService(services())

beforeEach(() => localStorage.clear())

describe('platform and storage', () => {
  it('keeps the platform that was set', () => {
    service().setAppPlatform('android')
    expect([service().isAndroidApp(), service().isChromeApp()]).toEqual([true, false])
  })

  it.each([
    ['device', [true, false]],
    ['browser', [false, true]],
    ['web', [false, false]],
  ])('knows the platform of the %s build when a corrected clock has ended all cookies', async (build, expected) => {
    new CookieStore().remove(buildConstants(localStorage).platform, { path: '/' })
    vi.stubGlobal('__PLATFORM__', build)
    // The build's platform is read when modules load, so they must be loaded again while the stub
    // is in place.
    vi.resetModules()
    const own = new (await import('./offlineService')).OfflineService(services())
    vi.unstubAllGlobals()
    expect([own.isAndroidApp(), own.isChromeApp()]).toEqual(expected)
  })

  // JSON has no text for undefined, so it is stored as null and comes back as null.
  it.each([
    ['abc', '"abc"'],
    [null, 'null'],
    [{ a: [1] }, '{"a":[1]}'],
    [undefined, 'null'],
  ])('keeps %j as JSON text', (value, text) => {
    service().setItem('key', value)
    expect(localStorage.getItem('key')).toBe(text)
    expect(service().getItem('key')).toEqual(value ?? null)
    service().deleteItem('key')
    expect(service().getItem('key')).toBeNull()
  })
})

describe('login without a server', () => {
  it('digests a password as earlier versions have stored it', () => {
    // The published value for the empty text, from before the algorithm became a standard.
    const { words, sigBytes } = service().encrypt('', 'SHA3')
    // Words are signed 32-bit numbers: the shift makes them unsigned, and the padding keeps
    // leading zeros, as in the first word, 0eab42de, which would otherwise have seven digits.
    const hex = words.map(word => (word >>> 0).toString(16).padStart(8, '0')).join('')
    expect(sigBytes).toBe(64)
    expect(hex).toMatch(
      /^0eab42de4c3ceb9235fc91acffe746b29c29a8c366b7c60e4e67c466f36a4304c00fa9caf9d87976ba469bcbe06713b4/,
    )
    expect(service().encrypt('plain', 'none')).toBe('plain')
  })

  // The name is compared in lower case, the password by its digest and so exactly. A missing value
  // is refused before anything is digested.
  it.each([
    ['admin', 'Secret1', true],
    ['ADMIN', 'Secret1', true],
    ['admin', 'secret1', false],
    ['nurse', 'Secret1', false],
    [undefined, 'Secret1', false],
    ['admin', undefined, false],
  ])('accepts %s / %s: %s', (username, password, accepted) => {
    const offline = service()
    offline.setItem('LoginInformation', { username: 'Admin', password: offline.encrypt('Secret1', 'SHA3') })
    expect(offline.validateLoginInfo({ username, password })).toBe(accepted)
  })

  it('accepts nobody without a complete stored login', () => {
    const offline = service()
    expect(offline.validateLoginInfo({ username: '', password: '' })).toBe(false)
    // An entry without a password digest must not match, not even when the name does and the typed
    // password is empty.
    offline.setItem('LoginInformation', { username: 'admin' })
    expect(offline.validateLoginInfo({ username: 'admin', password: '' })).toBe(false)
  })
})
