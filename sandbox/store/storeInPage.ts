/*
 * Lets a test use the store inside a window as if it were a local object. Each method call becomes
 * an expression that the window evaluates, and a failure is thrown again here with its fields.
 */
import type { Page } from '@playwright/test'
import type { StoreUnderTest } from '../../app/common/offline/store/testCases'
import { nativeScript } from '../tablet/nativeScript'
import type { CallStore, Face } from './main'

interface Window {
  evaluate(expression: string): ReturnType<CallStore>
}

/** The store of a window that shows this folder's page: every call runs there. */
export function storeInWindow(window: Window, face: Face = 'offlineDbService'): StoreUnderTest {
  const call = async (operation: string, args: readonly unknown[]) => {
    const result = await window.evaluate(`callStore(...${JSON.stringify([face, operation, args])})`)
    if ('failure' in result) throw Object.assign(new Error(), result.failure)
    return result.answer
  }
  return new Proxy({} as StoreUnderTest, {
    // Promises look for `then` on what they resolve to. Without this exception, returning the
    // proxy from `storeInPage` would call a store operation of that name.
    get: (_, operation) =>
      operation === 'then' ? undefined : (...args: readonly unknown[]) => call(String(operation), args),
  })
}

export async function storeInPage(page: Page, address: string, face?: Face): Promise<StoreUnderTest> {
  // An init script runs only in documents loaded after it was added, so this comes before `goto`.
  if (face === 'androidDbService') await page.addInitScript({ content: nativeScript() })
  await page.goto(address)
  return storeInWindow(page, face)
}
