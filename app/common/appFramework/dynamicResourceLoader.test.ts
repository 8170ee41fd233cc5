/*
 * These tests run field validation scripts through the loader with real script and fault handling;
 * only the request and the messages are stubs. They cover a script given as text or by address,
 * and what is left when there is none, or one that adds nothing or can't be parsed.
 */
import { readFileSync } from 'node:fs'
import { expect, it, vi } from 'vitest'
import { ConfigFaults } from '../page/configFaults'
import { Scripts } from '../page/scripts/scripts'
import { DynamicResourceLoader } from './dynamicResourceLoader'

const sample = readFileSync('zanvik_config/openmrs/apps/registration/fieldValidation.js', 'utf8')
/**
 * Answers the sample for whatever address is asked, so the online case needs no server.
 */
const get = vi.fn(async () => ({ data: sample as never, status: 200, header: () => null }))
function aLoader(showMessage = vi.fn()) {
  const messagingService = { showMessage }
  const configFaults = new ConfigFaults({ messagingService })
  return new DynamicResourceLoader({ configFaults, http: { get }, messagingService, scripts: new Scripts() })
}

it.each([
  ['the stored text', sample, true],
  ['its address', '/zanvik_config/openmrs/apps/registration/fieldValidation.js', false],
])('checks fields as the sample hospital wants, by %s', async (_, script, isOfflineApp) => {
  const loader = aLoader()
  await loader.includeJs(script, isOfflineApp)
  const phone = loader.customValidator.phoneNumber
  // The sample's check refuses the three digits and accepts the ten.
  expect([phone?.method('phoneNumber', '123'), phone?.method('phoneNumber', '0123456789')]).toEqual([false, true])
  expect(loader.customValidator['age.days']?.errorMessage).toBe('REGISTRATION_AGE_ERROR_KEY')
})

// Only the script that fails to parse is told to the user; a missing one, or one without
// validators, passes silently.
it.each([
  [undefined, []],
  ['var other = 1', []],
  ['not a script (', [['error', expect.stringMatching(/^SyntaxError.*registration\/fieldValidation.js$/)]]],
])('goes on without validators for %j, and names a script that fails', async (script, told) => {
  const showMessage = vi.fn()
  const loader = aLoader(showMessage)
  await loader.includeJs(script, true)
  expect([loader.customValidator, showMessage.mock.calls]).toEqual([{}, told])
})
