/** For the tests of display controls: a clinical page, on a device that knows the sandbox's three full records. */
import { cleanup, render, waitFor } from '@testing-library/react'
import { UIRouterContext } from '@uirouter/react'
import type { ReactNode } from 'react'
import { expect, onTestFinished } from 'vitest'
import { createServer } from '../../../../sandbox/server'
import { addCases, cases } from '../../../../sandbox/server/hospital/cases'
import { aDevice, type TestPlatform } from '../../../../tests/device/testDevice'
import { type ClinicalServices, clinicalServices } from '../../../clinical/clinicalServices'
import { initialization } from '../../../clinical/start/initialization'
import { ServicesContext } from '../../page/screen'
import type { OrderSources } from '../orders/ordersController'

const patientOf = ({ uuid, person }: (typeof cases)['child']) => ({ uuid, identifier: person.identifier })
export const child = patientOf(cases.child)
export const inpatient = patientOf(cases.inpatient)
export const longTerm = patientOf(cases.longTerm)

/** What an element says, with one blank between its parts. */
export function textOf(element: Element | null | undefined): string {
  const parts = [...(element?.childNodes ?? [])].map(node =>
    node instanceof Element ? (node.matches('style, [hidden]') ? '' : ` ${textOf(node)} `) : node.textContent,
  )
  return parts.join('').replace(/\s+/g, ' ').trim()
}

export const textsOf = (selector: string, within: ParentNode = document) =>
  [...within.querySelectorAll(selector)].map(textOf)

/** How each load on the page has ended that has nothing to show. */
export const unshown = () =>
  [...document.querySelectorAll<HTMLElement>('.load-note')].map(({ dataset }) => dataset.state)

export async function aClinic(platform: TestPlatform) {
  const server = createServer({ patients: 1 })
  addCases(server.hospital)
  const device = await (await aDevice({ platform, server })).setUp('doctor')
  const page = device.openPage<ClinicalServices & OrderSources>(clinicalServices)
  await initialization(page)
  onTestFinished(() => {
    cleanup()
    page.router.dispose()
  })
  const settled = () =>
    waitFor(() => expect(page.spinner.isWaiting || unshown().includes('loading')).toBe(false), { timeout: 15_000 })
  const inPage = (view: ReactNode) => (
    <ServicesContext value={page}>
      <UIRouterContext.Provider value={page.router}>{view}</UIRouterContext.Provider>
    </ServicesContext>
  )
  /** Draws a control in the place of the last one, and waits until it has loaded. */
  async function show(view: ReactNode, { printed = false } = {}) {
    cleanup()
    page.session.isBeingPrinted = printed
    const { container, rerender } = render(inPage(view))
    await settled()
    return { text: textOf(container), redraw: (next: ReactNode) => rerender(inPage(next)) }
  }
  const asked = (path: string) => server.journal.requests.filter(entry => entry.path.endsWith(path))
  return { asked, device, page, server, settled, show }
}
