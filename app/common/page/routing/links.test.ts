/*
 * Clicks a real link for each address and looks at whether the guard has cancelled the click. The
 * guard is taken off after each case, so that none piles up on the document.
 */
import { afterEach, expect, it } from 'vitest'
import { guardLinks } from './links'

let stop = () => {}
afterEach(() => stop())

it.each([
  ['https://example.org/x', true],
  ['../home/index.html', true],
  ['#/patient/search', true],
  [' mailto:it@example.org', true],
  ['javascript:alert(1)', false],
  ['java\tscript:alert(1)', false],
  ['data:text/html,<script>alert(1)</script>', false],
  ['/zanvik_config/openmrs/apps/clinical/price-list.pdf', true],
  ['/zanvik_config/map.PNG?size=2', true],
  ['/zanvik_config/openmrs/apps/clinical/patientListLayout/print.html', false],
  ['../x/../zanvik%5fconfig/logo.svg#.png', false],
  ['/implementation_config/folder/', false],
  ['https://example.org/caf%E9/index.html', true],
])('follows the link "%s": %s', (address, isFollowed) => {
  stop = guardLinks()
  document.body.innerHTML = '<a><b>Open</b></a>'
  document.querySelector('a')?.setAttribute('href', address)
  let wasFollowed: boolean | undefined
  // The guard listens on the document in the capture phase and has therefore decided before this
  // listener on the body runs. Cancelling afterwards keeps the test from navigating.
  const listen = (event: Event) => {
    wasFollowed = !event.defaultPrevented
    event.preventDefault()
  }
  document.body.addEventListener('click', listen, { once: true })
  // The click lands on the child, so the guard must find the link around it.
  document.querySelector('b')?.click()
  expect(wasFollowed).toBe(isFollowed)
})
