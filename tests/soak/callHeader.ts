import type { Page } from '@playwright/test'

/**
 * The header by which the soak tells the calls of a page apart: a request that the browser repeats by itself has the
 * same value again.
 */
export const CALL = 'x-call'

export const markPosts = (page: Page) =>
  page.addInitScript(header => {
    const { send } = XMLHttpRequest.prototype
    XMLHttpRequest.prototype.send = function (body?: XMLHttpRequestBodyInit) {
      if (body) this.setRequestHeader(header, crypto.randomUUID())
      send.call(this, body)
    }
  }, CALL)
