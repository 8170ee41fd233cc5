import type { Page } from '@playwright/test'
import type { StoreUnderTest } from '../../app/common/offline/store/storeCases'
import type { Face, StorePage } from './main'

declare global {
  interface Window {
    readonly page: StorePage
  }
}

/** Opens the page at this address and answers its store: every call runs there. */
export async function storeInPage(page: Page, address: string, face: Face = 'offlineDbService'): Promise<StoreUnderTest> {
  await page.goto(address)
  await page.waitForFunction(() => window.page)
  const call = async (operation: string, args: readonly unknown[]) => {
    const result = await page.evaluate(([face, operation, args]) => window.page.call(face, operation, args), [face, operation, args] as const)
    if ('failure' in result) throw result.failure
    return result.answer
  }
  return new Proxy({} as StoreUnderTest, {
    get: (_, operation) => (operation === 'then' ? undefined : (...args: readonly unknown[]) => call(String(operation), args)),
  })
}
