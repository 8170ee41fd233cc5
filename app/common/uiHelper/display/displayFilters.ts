import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { type FilePlace, thumbnailUrl } from './storedFiles'

/** How values are shown, by the names that the implementation's layouts use too. */
export const displayFilters = (constants: FilePlace) => ({
  zanvikDate: (value: DateValue) => DateUtil.formatDateWithoutTime(value),
  zanvikDateTime: (value: DateValue) => DateUtil.formatDateWithTime(value),
  zanvikTime: (value: DateValue) => DateUtil.formatTime(value),
  zanvikDateInStrictMode: <T>(value: T) => DateUtil.formatDateInStrictMode(value),
  days: (from: DateValue, to: DateValue) => DateUtil.diffInDays(from, to),
  reverse: <T extends readonly unknown[] | null | undefined>(values: T) => values && [...values].reverse(),
  thumbnail: (path: string | null | undefined) => (path ? thumbnailUrl(constants, path) : undefined),
  /** "2.0 mg" becomes "2 mg". */
  formatDecimalValues: (value: unknown) =>
    value === null || value === undefined || value === '' ? null : String(value).replace(/\.0(?=\s)/g, ''),
})
