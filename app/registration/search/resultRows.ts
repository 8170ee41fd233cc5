import type { PatientSearchRow } from '../../common/records/patientSearch'
import { NotOnDevice } from '../../common/util/calls/notOnDevice'
import { pause } from '../../common/util/calls/pause'
import type { PatientQuery, PatientService } from '../patient/patientService'

type Texts = Readonly<Record<string, string | null | undefined>>

/** A patient in the list, with the store's texts read. */
export interface ResultRow
  extends Omit<
    PatientSearchRow,
    'extraIdentifiers' | 'customAttribute' | 'addressFieldValue' | 'patientProgramAttributeValue'
  > {
  readonly uuid: string
  readonly extraIdentifiers: Texts
  readonly customAttribute: Texts
  readonly addressFieldValue: Texts
  readonly patientProgramAttributeValue: Readonly<Record<string, readonly string[] | undefined>>
}

/** A tablet's store may answer the address as a text. One that cannot be read only leaves its cells empty. */
function readAddress(address: Texts | string | undefined): Texts {
  try {
    return (typeof address === 'string' ? JSON.parse(address) : address) ?? {}
  } catch {
    return {}
  }
}

/** It looks like JSON, but names an attribute once for each of its values. */
function readProgramAttributes(text: string | null | undefined): ResultRow['patientProgramAttributeValue'] {
  const values = new Map<string, string[]>()
  for (const pair of text ? text.slice(2, -2).split('","') : []) {
    const [name = '', ...value] = pair.split('":"')
    values.set(name, [...(values.get(name) ?? []), value.join('":"')])
  }
  return Object.fromEntries(values)
}

export const resultRow = (row: PatientSearchRow): ResultRow => ({
  ...row,
  uuid: row.uuid ?? '',
  extraIdentifiers: JSON.parse(row.extraIdentifiers || '{}') ?? {},
  customAttribute: JSON.parse(row.customAttribute || '{}') ?? {},
  addressFieldValue: readAddress(row.addressFieldValue),
  patientProgramAttributeValue: readProgramAttributes(row.patientProgramAttributeValue),
})

/** A store that knows nothing of programs finds whoever meets the other criteria. */
export const ignoresProgram = ({ programAttributeFieldValue }: PatientQuery, found: readonly ResultRow[]): boolean =>
  Boolean(programAttributeFieldValue && found.length > 0) &&
  found.every(row => Object.keys(row.patientProgramAttributeValue).length === 0)

const hasOtherCriteria = ({ query, addressFieldValue, customAttributeValue }: PatientQuery) =>
  Boolean(query || addressFieldValue || customAttributeValue)

const ASK_AGAIN_AFTER = 25

/**
 * One page of a search. While the store is busy with an earlier one it is asked again, as long as this one is wanted.
 */
export async function pageOf(
  patients: Pick<PatientService, 'search'>,
  query: PatientQuery,
  isWanted: () => boolean,
): Promise<ResultRow[]> {
  while (isWanted()) {
    const { pageOfResults: rows } = await patients.search(query)
    if (rows.every(({ uuid }) => uuid)) {
      const found = rows.map(resultRow)
      if (ignoresProgram(query, found) && !hasOtherCriteria(query)) throw new NotOnDevice()
      return found
    }
    await pause(ASK_AGAIN_AFTER)
  }
  return []
}
