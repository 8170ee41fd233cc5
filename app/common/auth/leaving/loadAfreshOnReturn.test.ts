import { expect, it, vi } from 'vitest'
import { loadAfreshOnReturn } from './loadAfreshOnReturn'

it('shows nothing of a page that the Back button brings back to life, and loads it anew', () => {
  const reloadPage = vi.fn()
  loadAfreshOnReturn({ navigation: { reloadPage } })
  window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: false }))
  expect(reloadPage).not.toHaveBeenCalled()
  window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }))
  expect(reloadPage).toHaveBeenCalledOnce()
  expect(document.body.hidden).toBe(true)
})
