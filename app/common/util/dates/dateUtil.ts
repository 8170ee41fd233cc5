import * as arithmetic from './dateArithmetic'
import * as differences from './dateDifferences'
import * as reading from './dateReading'
import * as writing from './dateWriting'

const { read, ...reads } = reading

/** The one date arithmetic of the app, in the device's time zone. */
export const DateUtil = { ...reads, ...writing, ...arithmetic, ...differences }

export type { DateValue } from './dateReading'
