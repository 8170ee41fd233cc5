/**
 * A doctor's day in the browser app, with 10,000 patients and no network. On a slow device all waits of a repeat visit
 * add up to at most 5 s. After 100 visits on one page it holds at most 250 MB, of which at most 20 came after the 20th.
 */
import type { Page } from '@playwright/test'
import type { SandboxServer } from '../../../sandbox/server'
import { median, report, sum } from '../../measuring/figures'
import { memoryOf } from '../../measuring/memory'
import { sized } from '../../measuring/size'
import type { Slowly } from '../../measuring/slow'
import { builtServer, withBrowserApp } from '../browserApp'
import { type Regular, writeRegular } from './regulars'
import { awaitedVisit, repeatVisit } from './repeatVisit'

const PATIENTS = sized(10_000, 20)
const [TIMED, SETTLED, VISITS] = sized([5, 20, 100], [1, 1, 2])

const total = (parts: Readonly<Record<string, number>>) => sum(Object.values(parts))

/** The first visit also brings the code of its screens. */
async function measureWaits(page: Page, slowly: Slowly, patients: readonly Regular[]): Promise<void> {
  const visits: Record<string, number>[] = []
  for (const patient of patients) visits.push(await slowly(() => repeatVisit(page, patient)))
  const [first = {}] = visits
  report('repeat visit', median(visits.map(total)) / 1000, 's')
  report('first visit on a page', total(first) / 1000, 's')
  for (const step of Object.keys(first)) report(`wait, ${step}`, median(visits.map(times => Number(times[step]))), 'ms')
}

async function measureMemory(page: Page, patients: readonly Regular[]): Promise<void> {
  const after = async (visits: readonly Regular[]) => {
    for (const patient of visits) await repeatVisit(page, patient)
    return memoryOf(page)
  }
  const early = await after(patients.slice(0, SETTLED))
  const late = await after(patients.slice(SETTLED))
  report('memory', total(late), 'MB')
  report('growth', total(late) - total(early), 'MB')
  for (const [part, size] of Object.entries(late)) report(`held by ${part}`, size, 'MB')
}

/** Answers what brings it back. */
async function loseNetwork(page: Page, server: SandboxServer) {
  await server.close()
  await page.context().setOffline(true)
  return async () => {
    await server.listen(Number(new URL(page.url()).port))
    await page.context().setOffline(false)
  }
}

export async function run(): Promise<void> {
  const server = await builtServer(PATIENTS)
  const regulars = Array.from({ length: TIMED + VISITS }, (_, number) => writeRegular(server.hospital, number))
  const checks = regulars.map(patient => awaitedVisit(server, patient))
  await withBrowserApp(server, 'Clinical', async (page, slowly) => {
    const regainNetwork = await loseNetwork(page, server)
    await measureMemory(page, regulars.slice(0, VISITS))
    // The worst hour: all of these wait to be sent and stand in the list, and the page has to warm up again.
    await page.reload()
    await measureWaits(page, slowly, regulars.slice(VISITS))
    // Another page can send only what has reached the disk.
    await page.goto(new URL('../home/index.html', page.url()).href)
    await regainNetwork()
    await page.getByRole('button', { name: 'Sync' }).click()
    await page.getByText('Data Synced Successfully').waitFor({ timeout: 600_000 })
  })
  for (const check of checks) check()
}
