import type { ListedPatient } from './search'

/** The columns of a list that is shown as a table. */

const ACTION = 'DQ_COLUMN_TITLE_ACTION'
const NOT_SHOWN = [
  'display',
  'uuid',
  'image',
  'activeVisitUuid',
  'hasBeenAdmitted',
  'forwardUrl',
  'programUuid',
  'enrollment',
]

export const getHeadings = ([first]: readonly ListedPatient[]) =>
  Object.keys(first ?? {}).filter(heading => !NOT_SHOWN.includes(heading))
export const getPrintableHeadings = (rows: readonly ListedPatient[]) =>
  getHeadings(rows).filter(heading => heading !== ACTION)
export const isHeadingOfIdentifier = (heading: string) => ['ID', 'Id', 'id', 'identifier', ACTION].includes(heading)
export const isHeadingOfName = (heading: string) => ['NAME', 'Name', 'name'].includes(heading)
