/*
 * Shows the links with various settings, values and users and reads the addresses that come out.
 * The checks of page access run after drawing, so changed addresses are waited for.
 */
import { screen, waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import { aClinic } from '../frame/testControls'
import { NavigationLinks } from './NavigationLinks'

const addresses = () => screen.queryAllByRole('link').map(link => link.getAttribute('href'))

it('offers a link once its places can be filled, each once, and none that runs code', async () => {
  const { show } = await aClinic('online')
  const own = { title: 'Billing', url: 'https://billing.example/?of={{patientUuid}}' }
  // Holds what must not appear: a name without a standard link, the same custom link twice, and an
  // address that is a script. The visit link is held back at first for want of a visit.
  const params = {
    showLinks: ['visit', 'unknown', 'home'],
    customLinks: [own, { ...own }, { title: 'Bad', url: 'javascript:alert(1)' }],
  }
  const { redraw } = await show(<NavigationLinks params={params} linkParams={{ patientUuid: 'a&b' }} />)
  expect(addresses()).toEqual(['../home/index.html#/dashboard', 'https://billing.example/?of=a%26b'])
  redraw(<NavigationLinks params={params} linkParams={{ patientUuid: 'p', visitUuid: 'v' }} />)
  // The visit comes second although showLinks names it first, because the table of standard links
  // sets the order.
  await waitFor(() =>
    expect(addresses()[1]).toBe('../clinical/index.html#/default/patient/p/dashboard/visit/v/?encounterUuid=active'),
  )
  expect((await show(<NavigationLinks params={{ showLinks: [] }} />)).text).toBe('')
  expect((await show(<NavigationLinks params={{}} />)).text).toBe('NO_NAVIGATION_LINKS_KEY')
})

it('offers no page to somebody who may not use it', async () => {
  const { device, page, server, show } = await aClinic('online')
  const links = <NavigationLinks params={{ showLinks: ['home', 'registration'] }} linkParams={{ patientUuid: 'p' }} />
  await show(links)
  await waitFor(() =>
    expect(addresses()).toEqual(['../home/index.html#/dashboard', '../registration/index.html#/patient/p']),
  )

  const doctor = server.hospital.accounts.find(({ username }) => username === 'doctor')
  // The privilege is taken from the account before the login, so that the session starts without
  // it. The dashboard link has to remain.
  Object.assign(doctor ?? {}, { privileges: doctor?.privileges.filter(name => name !== 'app:registration') })
  await device.logIn('doctor')
  await page.appService.initApp('clinical')
  await show(links)
  await waitFor(() => expect(addresses()).toEqual(['../home/index.html#/dashboard']))
})
