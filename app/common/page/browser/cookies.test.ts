/*
 * Checks the cookie store against the document's real cookies, which outlast a single test here;
 * each test therefore uses names of its own.
 */
import { expect, it } from 'vitest'
import { CookieStore } from './cookies'

it('keeps values of any kind from one page to the next, and removes them by their path', () => {
  const cookies = new CookieStore()
  // Semicolon, quotes, equals sign and accent would spoil a raw cookie, so this shows that values
  // are encoded.
  const location = { name: 'Ward 7; "upper" = côté', uuid: 'ward-7' }
  cookies.put('zanvik.user.location', location, { path: '/', expires: 7 })
  // A stored null is written as the text "null" and comes back as null, unlike an absent cookie,
  // which gives undefined.
  cookies.put('app:clinical:grant', null, { path: '/' })
  expect(new CookieStore().get('zanvik.user.location')).toEqual(location)
  expect(cookies.get('app:clinical:grant')).toBeNull()

  cookies.remove('zanvik.user.location', { path: '/elsewhere' })
  expect(cookies.get('zanvik.user.location')).toEqual(location)
  cookies.remove('zanvik.user.location', { path: '/' })
  expect(cookies.get('zanvik.user.location')).toBeUndefined()
})

it('writes with options of the page, unless a call gives its own', () => {
  const cookies = new CookieStore()
  cookies.setDefaultOptions({ path: '/elsewhere' })
  cookies.put('default', 1)
  cookies.put('given', 1, { path: '/' })
  expect([cookies.get('default'), cookies.get('given')]).toEqual([undefined, 1])
})

it('finds nothing in a cookie of another program or path', () => {
  const cookies = new CookieStore()
  cookies.put('hidden', 1, { path: '/elsewhere' })
  cookies.put('seen', 1, { path: '/' })
  // biome-ignore lint/suspicious/noDocumentCookie: stands for a cookie that the server has set.
  document.cookie = 'JSESSIONID=A0FF; path=/'
  // The server's cookie is visible, but A0FF is not JSON, so reading it gives undefined.
  expect(['hidden', 'seen', 'JSESSIONID'].map(name => cookies.get(name))).toEqual([undefined, 1, undefined])
})
