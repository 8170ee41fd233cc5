import { readFileSync } from 'node:fs'
import { expect, it, vi } from 'vitest'
import { Scripts } from '../page/scripts/scripts'
import { DynamicResourceLoader } from './dynamicResourceLoader'

const sample = readFileSync('zanvik_config/openmrs/apps/registration/fieldValidation.js', 'utf8')
const get = vi.fn(async () => ({ data: sample as never, status: 200, header: () => null }))

it.each([
  ['the stored text', sample, true],
  ['its address', '/zanvik_config/openmrs/apps/registration/fieldValidation.js', false],
])('checks fields as the sample hospital wants, by %s', async (_, script, isOfflineApp) => {
  const loader = new DynamicResourceLoader({ http: { get }, scripts: new Scripts() })
  await loader.includeJs(script, isOfflineApp)
  const phone = loader.customValidator.phoneNumber
  expect([phone?.method('phoneNumber', '123'), phone?.method('phoneNumber', '0123456789')]).toEqual([false, true])
  expect(loader.customValidator['age.days']?.errorMessage).toBe('REGISTRATION_AGE_ERROR_KEY')
})

it.each([undefined, 'not a script (', 'var other = 1'])('goes on without validators for %j', async script => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const loader = new DynamicResourceLoader({ http: { get }, scripts: new Scripts() })
  await loader.includeJs(script, true)
  expect(loader.customValidator).toEqual({})
})
