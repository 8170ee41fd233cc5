/** The clinical page on a test device, with its real router and states. */
import { readFileSync } from 'node:fs'
import { render } from '@testing-library/react'
import { Resolvable } from '@uirouter/core'
import { UIRouter, UIView } from '@uirouter/react'
import { onTestFinished, vi } from 'vitest'
import { type ClinicalServices, clinicalServices } from '../../app/clinical/clinicalServices'
import type { PatientInputs } from '../../app/clinical/start/patientInitialization'
import { runBlock } from '../../app/clinical/start/runBlock'
import { FALLBACK_ROUTE, states } from '../../app/clinical/states'
import { RouterNavigation } from '../../app/common/page/routing/navigation'
import { ServicesContext } from '../../app/common/page/screen'
import { createServer, type SandboxServer } from '../../sandbox/server'
import type { Account } from '../../sandbox/server/hospital/accounts'
import { addCases } from '../../sandbox/server/hospital/cases'
import type { Habits } from '../../sandbox/server/hospital/habits'
import { programs } from '../../sandbox/server/hospital/programs/catalogue'
import { aDevice, type TestPlatform } from './testDevice'

interface PageOptions {
  readonly platform?: TestPlatform
  readonly user?: string
  /** In the place of the sample's files of these names, such as "dashboard.json". For the online client. */
  readonly files?: Readonly<Record<string, object>>
  readonly habits?: Partial<Habits>
  /** Folder of another hospital's configuration. */
  readonly configuration?: string
}

/**
 * The path is relative to the working directory, so the tests must be started from the folder that
 * holds `app`.
 */
const packaged = (path: string) => JSON.parse(readFileSync(`app/${path}`, 'utf8'))

function aHospital({ files = {}, habits, configuration }: PageOptions): SandboxServer {
  const server = createServer({ patients: 3, habits, configuration })
  addCases(server.hospital)
  const answers = {
    '*/config/visitMandatoryTab.json': packaged('clinical/config/visitMandatoryTab.json'),
    '/i18n/clinical/locale_en.json': packaged('i18n/clinical/locale_en.json'),
    ...Object.fromEntries(Object.entries(files).map(([name, file]) => [`/zanvik_config/*/clinical/${name}`, file])),
  }
  for (const [request, body] of Object.entries(answers)) server.faults.add({ request, status: 200, body })
  return server
}

/** As far as the page gets by itself. */
async function start(page: ClinicalServices): Promise<void> {
  const { router } = page
  vi.spyOn(window, 'scrollTo').mockReturnValue()
  await page.$zanvikTranslate.init({ app: 'clinical', shouldMerge: true })
  // States inherit what the root resolves, so each of those registered below can ask for
  // 'services'. `fromData` wraps a value that is already there, with nothing to wait for.
  router.stateRegistry.root().resolvables.push(Resolvable.fromData('services', page))
  for (const declaration of states) router.stateRegistry.register(declaration)
  router.urlService.rules.otherwise(FALLBACK_ROUTE)
  runBlock(page)
}

export async function aClinicalPage({ platform = 'online', user = 'doctor', ...hospital }: PageOptions = {}) {
  // The prepared answers must be in place before `setUp`, because a device with a store downloads
  // its configuration there.
  const device = await (await aDevice({ platform, server: aHospital(hospital) })).setUp(user)
  // The window's address outlives a test, and without this the new router could start at the route
  // of the one before.
  window.history.replaceState(null, '', '/')
  // Takes the place of the device's `NotedNavigation`, which only notes moves, so that here they
  // reach the router.
  const page = device.openPage<ClinicalServices>(clinicalServices, { navigation: RouterNavigation }) as ClinicalServices
  const { router } = page
  await start(page)
  /** What would have gone into the error log. */
  const exceptions: unknown[] = []
  // Adds to the very array that is returned, so a test also sees what goes wrong after this
  // function has ended.
  vi.stubGlobal('reportError', (exception: unknown) => exceptions.push(exception))
  const stopWatching = page.exceptionHandler.watch()
  // Runs however the test ends. A router left alive would go on reacting to the address that the
  // next test uses.
  onTestFinished(() => {
    stopWatching()
    router.dispose()
  })
  return {
    device,
    page,
    exceptions,
    // Read at each call, so it tells the errors of that moment, in the words of the loaded
    // translations.
    errors: () => page.messagingService.messages.error.map(({ value }) => page.$zanvikTranslate.translate(value)),
    /** Enrols a patient at the server, and answers the enrolment's identifier. */
    enrol({ uuid }: { readonly uuid: string }): string {
      const { accounts, enrolments } = device.server.hospital
      const enrolment = {
        patient: uuid,
        program: programs[0]?.uuid ?? '',
        dateEnrolled: '2026-01-01T00:00:00.000+0000',
      }
      return enrolments.enrol(enrolment, accounts[0] as Account).uuid
    },
    /** Opens the state of a route, such as "/default/patient/search", and answers what it has loaded. */
    async open(route: string): Promise<PatientInputs> {
      // "/a/b?x=1" gives the path "/a/b" and the search { x: '1' }. Without a question mark the
      // query is undefined and the search is empty.
      const [path = '', query] = route.split('?')
      const { rule, match } = router.urlService.match({ path, search: Object.fromEntries(new URLSearchParams(query)) })
      const move = router.stateService.transitionTo((rule as { state?: never }).state ?? '', match, { inherit: true })
      // Rejects if the transition fails. The values are read only after it, since the injector's
      // `get` doesn't wait for one that is still loading.
      await move
      const loaded = move.transition.injector()
      // The router also has tokens that are classes, such as `Transition`, which can't serve as
      // names in the answer.
      const tokens = move.transition.getResolveTokens().filter(token => typeof token === 'string')
      return Object.fromEntries(tokens.map(token => [token, loaded.get(token)])) as unknown as PatientInputs
    },
    /** Draws the open state, and those that follow it. */
    draw() {
      const { unmount } = render(
        <ServicesContext value={page}>
          <UIRouter router={router}>
            <UIView />
          </UIRouter>
        </ServicesContext>,
      )
      // Vitest runs these in reverse order, so the view is gone before its router is disposed of.
      onTestFinished(unmount)
    },
  }
}

/**
 * `rest` is appended as it stands and brings its own slash or question mark.
 */
export const dashboardOf = ({ uuid }: { readonly uuid: string }, rest = '') =>
  `/default/patient/${uuid}/dashboard${rest}`
