/**
 * How long the first page of a search among 50,000 patients takes. Inside the store: the median at most 20 ms, the p95
 * at most 50.
 * In the browser, from the call to the answer: at most 40 ms more.
 */
import type { Page } from '@playwright/test'
import type { PatientRecord } from '../../app/common/records/patient'
import type { PatientSearchParameters } from '../../app/common/records/patientSearch'
import { median, p95, report } from '../measuring/figures'
import { sized } from '../measuring/size'
import { openOnNextPage, withStore } from './storeDevice'
import type { Device } from './storePage/main'
import { patientNumber, spread } from './storePage/records'

declare const device: Device
declare const lastTimeInside: number

const PATIENTS = sized(50_000, 300)
const SEARCHES = sized(200, 3)
const OPENINGS = sized(20, 3)
const PAGE = 50

/** What a clerk has typed by some moment: the text's beginning or end, from two characters on. */
function partOf(text: unknown, chance: number): string {
  const whole = String(text)
  const length = 2 + ((chance >>> 2) % (whole.length - 1))
  return chance % 4 ? whole.slice(0, length) : whole.slice(-length)
}

type Kind = (patient: PatientRecord, chance: number) => PatientSearchParameters

const KINDS: Readonly<Record<string, Kind>> = {
  name: ({ person }, chance) => {
    const { givenName, familyName } = person.names?.[0] ?? {}
    return { q: partOf([givenName, familyName, `${givenName} ${familyName}`][chance % 3], chance) }
  },
  identifier: ({ identifiers }, chance) => ({ identifier: partOf(identifiers?.at(-1)?.identifier, chance) }),
  attribute: ({ person }, chance) => ({
    customAttribute: partOf(person.attributes?.[chance % 3 ? 0 : 1]?.value, chance),
    patientAttributes: ['phoneNumber', 'fatherName'],
  }),
}

/** Runs in the store's worker: notes how long it is from a call's arrival until its answer leaves. */
const NOTE_TIME_INSIDE = `{
  const { onmessage, postMessage } = self
  let arrived
  self.onmessage = message => {
    arrived = performance.now()
    onmessage(message)
  }
  self.postMessage = answer => {
    self.lastTimeInside = performance.now() - arrived
    postMessage(answer)
  }
}`

async function openWatched(page: Page): Promise<void> {
  await openOnNextPage(page)
  await page.workers().at(-1)?.evaluate(NOTE_TIME_INSIDE)
}

/** Looks for some patient, who must be found unless the page is full of newer ones. */
async function timeSearch(page: Page, kind: Kind, number: number) {
  const patient = patientNumber(spread(number, 20) % PATIENTS)
  const parameters = { ...kind(patient, spread(number, 21)), addressFieldName: 'cityVillage', startIndex: 0 }
  const { time, answer } = await page.evaluate(parameters => device.search(parameters), parameters)
  const isFound = answer.some(({ identifier }) => identifier === patient.identifiers?.[0]?.identifier)
  if (!isFound && answer.length < PAGE) throw new Error(`The patient was not found by ${JSON.stringify(parameters)}`)
  const inside = await page
    .workers()
    .at(-1)
    ?.evaluate(() => lastTimeInside)
  if (inside === undefined) throw new Error("The store's worker was not watched")
  return { inside, inBrowser: time }
}

function reportKind(name: string, times: readonly Awaited<ReturnType<typeof timeSearch>>[]): void {
  const inside = times.map(({ inside }) => inside)
  report(`${name} median`, median(inside), 'ms')
  report(`${name} p95`, p95(inside), 'ms')
  report(`${name} in the browser`, median(times.map(({ inBrowser }) => inBrowser)), 'ms')
}

export const run = () =>
  withStore(async page => {
    await page.evaluate(count => device.fill(count), PATIENTS)
    await openWatched(page)
    for (const [name, kind] of Object.entries(KINDS)) {
      const times = []
      for (let number = 0; number < SEARCHES; number++) times.push(await timeSearch(page, kind, number))
      reportKind(name, times)
    }
    const firsts = []
    while (firsts.length < OPENINGS) {
      for (const kind of Object.values(KINDS).slice(0, OPENINGS - firsts.length)) {
        await openWatched(page)
        firsts.push(await timeSearch(page, kind, SEARCHES + firsts.length))
      }
    }
    reportKind('first', firsts)
  })
