/*
 * These tests draw the privilege check and the extension list, first as components and then from
 * configured markup. The services come from a context with only the members that a test needs,
 * while the descriptor, which all the list tests share, is a real one with a single extension.
 * Presses are judged by the address that reaches the stubbed navigation.
 */
import { cleanup, fireEvent, screen as page, render } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { User } from '../../auth/user'
import { CompileHtml } from '../../page/markup/drawing'
import { Markup } from '../../page/markup/markup'
import { ServicesContext } from '../../page/servicesContext'
import { PageSession } from '../../page/session'
import { AppDescriptor } from '../appDescriptor'
import { MergeService } from '../mergeService'
import { AppExtensionList, type ExtensionClick } from './appExtensionList'
import { registerExtensionMarkup } from './extensionMarkup'
import { ShowIfPrivilege } from './showIfPrivilege'

afterEach(cleanup)
const user = { uuid: 'u', username: 'nurse', privileges: [{ name: 'app:adt' }, { name: 'app:old', retired: true }] }
const draw = (content: ReactNode, services: object) =>
  render(<ServicesContext value={services}>{content}</ServicesContext>)

// The names are split at the comma and not trimmed, so " app:adt" with its space matches nothing.
// A retired privilege doesn't count as held.
it.each([
  ['app:adt', true],
  ['app:none,app:adt', true],
  ['app:none, app:adt', false],
  ['app:old', false],
])('shows what needs the privileges "%s": %s', (privileges, isShown) => {
  const session = new PageSession<User>()
  draw(<ShowIfPrivilege privileges={privileges}>Beds</ShowIfPrivilege>, { session })
  expect(page.queryByText('Beds')).toBeNull()
  session.currentUser = new User(user)
  // A second, separate drawing is needed, since the first one made its decision without a user and
  // keeps it.
  draw(<ShowIfPrivilege privileges={privileges}>Beds</ShowIfPrivilege>, { session })
  expect(page.queryByText('Beds') !== null).toBe(isShown)
})

const descriptor = new AppDescriptor('clinical', {
  retrieveUserCallback: () => user,
  mergeService: new MergeService(),
})
descriptor.setExtensions({
  chart: { id: 'chart', extensionPointId: 'links', label: 'Chart', icon: 'fa-chart', url: '/patient/{{uuid}}/chart' },
})

it('lists the extensions of a point, and lets the template decide where a press leads', () => {
  const follow = vi.fn()
  const clicked = vi.fn((_: ExtensionClick) => {})
  draw(
    <AppExtensionList extnPointId="links" showLabel="yes" contextModel={{ uuid: 'p1' }} onExtensionClick={clicked} />,
    {
      appService: { getAppDescriptor: () => descriptor },
      navigation: { follow },
    },
  )
  fireEvent.click(page.getByText('Chart'))
  expect(follow).toHaveBeenCalledExactlyOnceWith('#/patient/p1/chart')
  // From here on the hook stops the press, so the second one must not add to the calls of the
  // navigation.
  clicked.mockImplementation(click => click.preventDefault())
  fireEvent.click(page.getByText('Chart'))
  expect(clicked).toHaveBeenLastCalledWith(
    expect.objectContaining({ target: '/patient/p1/chart', params: { uuid: 'p1' } }),
  )
  expect(follow).toHaveBeenCalledOnce()
})

it('offers both to configured markup', () => {
  const markup = new Markup({ http: { get: vi.fn() } })
  const follow = vi.fn()
  registerExtensionMarkup(markup)
  // The values of the template hold no "open", so the hook names nothing that could be called, and
  // a press must still lead to the chart.
  const list = 'extn-point-id="links" context-model="patient" on-extension-click="open(patient)"'
  const template = `<p show-if-privilege="{{ beds }}">Beds</p><p show-if-privilege="app:billing">Bills</p>
    <app-extension-list ${list} show-label="yes"></app-extension-list><nav app-extension-list ${list}></nav>
    <app-extension-list ${list} show-if-privilege="app:billing"></app-extension-list>`
  const { container } = draw(
    <CompileHtml template={template} values={{ beds: 'app:adt', patient: { uuid: 'p1' } }} />,
    {
      markup,
      session: { currentUser: user },
      appService: { getAppDescriptor: () => descriptor },
      navigation: { follow },
    },
  )
  // Finds exactly one element, since only the first list shows its labels; a second label would
  // make getByText throw.
  fireEvent.click(page.getByText('Chart'))
  expect(follow).toHaveBeenCalledExactlyOnceWith('#/patient/p1/chart')
  expect(page.getByText('Chart').querySelector('.fa.fa-chart')).toBeTruthy()
  expect(container.textContent.replace(/\s+/g, ' ').trim()).toBe('Beds Chart')
  // The list without labels still draws its link, inside the nav that carries the attribute. The
  // third list needs a privilege that the user lacks, and adds none.
  expect([...container.querySelectorAll('a')].map(link => [link.getAttribute('href'), !!link.closest('nav')])).toEqual([
    ['/patient/p1/chart', false],
    ['/patient/p1/chart', true],
  ])
})
