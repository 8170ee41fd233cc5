/**
 * How long the store takes to write a first synchronisation, beside plain inserts of the same rows: at most twice as
 * long.
 */
import { report } from '../measuring/figures'
import { sized } from '../measuring/size'
import { withStore } from './storeDevice'
import type { Device } from './storePage/main'

declare const device: Device

const PATIENTS = sized(10_000, 100)
const ENCOUNTERS = sized(50_000, 200)

export const run = () =>
  withStore(async page => {
    const { store, plain, patients, encounters } = await page.evaluate(
      counts => device.writeBesidePlainInserts(...counts),
      [PATIENTS, ENCOUNTERS] as const,
    )
    if (patients !== PATIENTS || encounters !== ENCOUNTERS)
      throw new Error(`Only ${patients} patients and ${encounters} encounters were stored`)
    report('store', store / 1000, 's')
    report('plain inserts', plain / 1000, 's')
    report('ratio', store / plain, 'x')
  })
