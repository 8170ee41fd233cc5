import { DateUtil, type DateValue } from '../../util/dates/dateUtil'

/** Between a date field, which edits a day, and a model that holds a date. */
export const dateConverter = {
  toModel: (text: string): Date | null => DateUtil.parse(text),
  toField: (date: DateValue): string => DateUtil.getDateWithoutTime(date) ?? '',
}
