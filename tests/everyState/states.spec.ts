import { reachPatientList } from '../clinicalSteps'
import { test } from '../sandbox'
import { tourSetUp } from './setUp'
import { BUILDS, fullRecords, type Stop, shortWayOf, stopsOf } from './stops'
import { Tour } from './tour'
import { GONE, SILENT, type Trouble } from './troubles'

test.use({ patients: 12 })
test.describe.configure({ timeout: 900_000 })

async function inOtherLanguages(tour: Tour): Promise<void> {
  // Where a state only passes people on, there is nothing of its own to read.
  const [first, ...others] = stopsOf(tour.build).filter(({ leadsTo }) => !leadsTo) as [Stop, ...Stop[]]
  for (const language of ['es', 'fr', 'pt_BR']) {
    await tour.chooseLanguage(language)
    await tour.see([first], `in ${language}`, { afresh: true })
    await tour.see(others, `in ${language}`)
    if (!tour.isOnDevice && language === 'fr') await tour.see(fullRecords, `in ${language}`)
  }
  await tour.chooseLanguage('en')
}

/** A device opens every state as ever, in a page that it has loaded without the server. */
async function endureOnDevice(tour: Tour, { name, begin }: Trouble): Promise<void> {
  const [list, dashboard, ...others] = shortWayOf(tour.build) as [Stop, Stop, ...Stop[]]
  // The sandbox's server also stands in for the tablet's own files.
  const mend = await begin(tour, tour.build === 'tablet' ? 'records' : 'all')
  await tour.see([list, dashboard], name, { alone: true, afresh: true })
  await tour.see(others, name, { alone: true })
  await mend()
}

/**
 * First while a record is open, whose boards have yet to fetch their code; then in pages that still get their files.
 */
async function endureOnline(tour: Tour, { name, begin }: Trouble): Promise<void> {
  const stops = stopsOf(tour.build)
  const [list, dashboard, ...others] = stops.filter(({ page }) => page === 'clinical') as [Stop, Stop, ...Stop[]]
  await tour.see([dashboard], `before the ${name}`, { afresh: true })
  const mendAll = await begin(tour, 'all')
  await tour.see([...others, list], name, { alone: true })
  await mendAll()
  await tour.see(others.slice(0, 2), `after the ${name}`)
  const mend = await begin(tour, 'records')
  await tour.see([list, dashboard, ...stops.filter(({ page }) => page === 'home')], `${name}, afresh`, {
    alone: true,
    afresh: true,
  })
  await mend()
}

for (const build of BUILDS) {
  test(`every state of the ${build} is fit to be seen, and outlasts a server that is gone or silent`, async ({
    page,
    sandbox,
  }) => {
    const tour = new Tour(page, sandbox, build)
    const endure = tour.isOnDevice ? endureOnDevice : endureOnline
    await tour.begin()
    if (tour.isOnDevice) await tour.round('set-up', () => tourSetUp(tour))
    else await reachPatientList(page, sandbox, 'online')
    const shown = [...(tour.isOnDevice ? [] : fullRecords), ...stopsOf(build)]
    await tour.round('in English', () => tour.see(shown, 'in English', { afresh: true, withAxe: true }))
    await tour.round('in the other languages', () => inOtherLanguages(tour))
    await tour.round('with the server gone', () => endure(tour, GONE))
    await page.clock.install()
    await tour.round('with a server that never answers', () => endure(tour, SILENT))
  })
}
