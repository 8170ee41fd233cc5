import type { Markup } from '../page/markup'
import type { Constants } from '../util/constants'
import { DateUtil, type DateValue } from '../util/dateUtil'

const beforeExtension = (path: string, addition: string) => path.replace(/\.([^.]*)$/, `${addition}.$1`)

/** Address of the small form of a stored picture. */
export const thumbnailOf = (path: string) => beforeExtension(path, '_thumbnail')

/** How values are shown, by the names that the implementation's layouts use too. */
export const displayFilters = ({ documentsPath }: Pick<Constants, 'documentsPath'>) => ({
  zanvikDate: (value: DateValue) => DateUtil.formatDateWithoutTime(value),
  zanvikDateTime: (value: DateValue) => DateUtil.formatDateWithTime(value),
  zanvikTime: (value: DateValue) => DateUtil.formatTime(value),
  zanvikDateInStrictMode: <T>(value: T) => DateUtil.formatDateInStrictMode(value),
  days: (from: DateValue, to: DateValue) => DateUtil.diffInDays(from, to),
  reverse: <T extends readonly unknown[] | null | undefined>(values: T) => values && [...values].reverse(),
  thumbnail: (path: string | null | undefined) => (path ? `${documentsPath}/${thumbnailOf(path)}` : undefined),
  /** "2.0 mg" becomes "2 mg". */
  formatDecimalValues: (value: unknown) => (value === null || value === undefined || value === '' ? null : String(value).replace(/\.0(?=\s)/g, '')),
})

export function registerDisplayFilters(markup: Markup, constants: Pick<Constants, 'documentsPath'>): void {
  for (const [name, filter] of Object.entries(displayFilters(constants))) markup.registerFilter(name, filter as (value: unknown) => unknown)
}
