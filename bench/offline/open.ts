/** What opening the store adds to a page of the browser app: at most 300 ms. */
import { median, p95, report } from '../measuring/figures'
import { sized } from '../measuring/size'
import { openOnNextPage, withStore } from './storeDevice'
import type { Device } from './storePage/main'

declare const device: Device

const PATIENTS = sized(10_000, 100)
const PAGES = sized(40, 2)

export const run = () =>
  withStore(async page => {
    await page.evaluate(count => device.fill(count), PATIENTS)
    const times: number[] = []
    while (times.length < PAGES) times.push(await openOnNextPage(page))
    report('opening median', median(times), 'ms')
    report('opening p95', p95(times), 'ms')
  })
