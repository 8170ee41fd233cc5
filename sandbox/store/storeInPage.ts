import { join } from 'node:path'
import type { Page } from '@playwright/test'
import type { StoreUnderTest } from '../../app/common/offline/store/testCases'
import type { CallStore, Face } from './main'

declare const callStore: CallStore

/** Opens the page at this address and answers its store: every call runs there. */
export async function storeInPage(page: Page, address: string, face: Face = 'offlineDbService'): Promise<StoreUnderTest> {
  if (face === 'androidDbService') await page.addInitScript({ path: join(import.meta.dirname, '../tablet/pageScript.js') })
  await page.goto(address)
  const call = async (operation: string, args: readonly unknown[]) => {
    const result = await page.evaluate(call => callStore(...call), [face, operation, args] as const)
    if ('failure' in result) throw Object.assign(new Error(), result.failure)
    return result.answer
  }
  return new Proxy({} as StoreUnderTest, {
    get: (_, operation) => (operation === 'then' ? undefined : (...args: readonly unknown[]) => call(String(operation), args)),
  })
}
