import { DEFAULT_PATIENCE } from '../../app/common/page/http/http'
import { test } from '../sandbox'
import { loseServer, SERVER_PATHS } from '../steps'
import { endsSession, fullRecords, type Stop, stopsOf } from './stops'
import { BUILD_NAMES, Tour } from './tour'

/** The builds share their texts, so each page is read in the other languages in one of them. */
const TRANSLATED = { web: ['clinical'], browser: ['registration', 'home'] }

test.use({ patients: 12 })
test.describe.configure({ timeout: 600_000 })

for (const build of ['web', 'browser'] as const) {
  test(`every state of the ${BUILD_NAMES[build]} is fit to be seen and outlasts a silent server`, async ({
    page,
    sandbox,
  }) => {
    const tour = new Tour(page, sandbox, build)
    const loggedIn = stopsOf(build).filter(stop => !endsSession(stop))
    const shown = build === 'web' ? [...loggedIn, ...fullRecords] : loggedIn
    /** The trouble begins while a record is open. */
    const endure = async (circumstances: string, begin: () => (() => void)[]) => {
      const [list, dashboard, ...others] = loggedIn as [Stop, Stop, ...Stop[]]
      await tour.open(dashboard, circumstances, { afresh: true })
      const mends = begin()
      for (const stop of [...others, list, dashboard]) {
        await tour.open(stop, circumstances)
        await tour.expectOpenedOrTold(stop)
        await tour.look()
      }
      for (const mend of mends) mend()
      tour.meanwhile = async () => {}
    }
    await tour.begin()

    await tour.round('in English', () => tour.see(shown, 'in English', { withAxe: true }))
    await tour.round('in the other languages', async () => {
      for (const language of ['es', 'fr', 'pt_BR']) {
        await tour.chooseLanguage(language)
        await tour.see(
          loggedIn.filter(stop => TRANSLATED[build].includes(stop.page)),
          `in ${language}`,
        )
      }
      await tour.chooseLanguage('en')
    })
    await tour.round('with the server gone', () => endure('server gone', () => loseServer(sandbox.server)))
    await tour.round('with a server that never answers', async () => {
      await page.clock.install()
      await endure('server silent', () => {
        tour.meanwhile = async () => {
          // Until a page is drawn it waits for its own texts, which do come.
          if (await page.locator('.messages').count()) await page.clock.fastForward(DEFAULT_PATIENCE)
        }
        return SERVER_PATHS.map(request => sandbox.server.faults.hold(request))
      })
    })
    await tour.round('login and set-up', () =>
      tour.see(stopsOf(build).filter(endsSession), 'in English', { withAxe: true }),
    )
  })
}
