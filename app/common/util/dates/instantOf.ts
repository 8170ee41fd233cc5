import { DateUtil, type DateValue } from './dateUtil'

/**
 * Records of the device are dated in UTC, those of the server with an offset: only their instants compare. 0 for none.
 */
export const instantOf = (value: unknown): number => Number(DateUtil.parse(value as DateValue)) || 0
