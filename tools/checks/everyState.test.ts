/*
 * Checks that the tour of each build and the states of its pages agree. The states of one page go
 * into a fresh router, which then resolves the address of each of that page's stops to a state
 * name.
 */
import { describe, expect, it } from 'vitest'
import { states as clinical } from '../../app/clinical/states'
import { createRouter } from '../../app/common/page/routing/startPage'
import { onlineStates } from '../../app/home/onlineStates'
import { states as home } from '../../app/home/states'
import { states as offline } from '../../app/offline/states'
import { states as registration } from '../../app/registration/states'
import { BUILDS, stopsOf } from '../../tests/everyState/stops'

const ON_DEVICES = { clinical, home, offline, registration }
const PAGES = { tablet: ON_DEVICES, 'browser app': ON_DEVICES, 'online client': { clinical, home: onlineStates } }

describe.each(BUILDS)('the tour of the %s', build => {
  it.each(Object.entries(PAGES[build]))('has an address for each state of the page "%s"', (page, states) => {
    const router = createRouter()
    for (const state of states) router.stateRegistry.register({ ...state })
    // An address that no rule matches gives undefined, which then shows up in the comparison.
    const stateAt = (path: string) => Reflect.get(router.urlService.match({ path })?.rule ?? {}, 'state')?.name
    const toured = stopsOf(build).filter(stop => stop.page === page)
    const reached = toured.map(({ address }) => stateAt(address))
    router.dispose()

    expect(reached).toEqual(toured.map(({ state }) => state))
    // Abstract states can't be entered themselves, so they need no stop. As sets, two stops at one
    // state count once.
    expect(new Set(reached)).toEqual(new Set(states.filter(state => !state.abstract).map(({ name }) => name)))
  })
})
