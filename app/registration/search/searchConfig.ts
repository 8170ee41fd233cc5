import type { AddressLevel, Settings } from '../start/settings'

interface Criterion {
  readonly label?: string
  readonly placeholder?: string
  readonly field?: string
  readonly fields?: readonly string[]
}

interface PatientSearch {
  readonly searchByPatientIdentifier?: boolean
  readonly address?: Criterion
  readonly customAttributes?: Criterion
  readonly programAttributes?: Criterion
}

type ResultFields = Readonly<Record<string, { readonly fields?: readonly string[] } | undefined>>

/** So many configured columns fit beside the fixed ones. */
const BUDGET = 5

const camelCase = (column: string) => column.replace(/[-_]([a-z])/g, (_, letter: string) => letter.toUpperCase())

export const getAddressColumnName = (levels: readonly AddressLevel[], column: string): string =>
  levels.find(({ addressField }) => addressField === camelCase(column))?.name ?? ''

/** "cityVillage" becomes "City Village". */
export const convertToTableHeader = (text = ''): string =>
  text.replace(/[A-Z]|^[a-z]/g, letter => ` ${letter.toUpperCase()}`).trim()

/** Each entry takes what the ones before it have left, whether or not it is shown. */
function sliceExtraColumns(entries: ResultFields, budget: number): ResultFields {
  let left = budget
  const sliced = Object.entries(entries).map(([name, entry]) => {
    const fields = entry?.fields?.slice(0, left) ?? []
    left -= fields.length
    return [name, { fields }]
  })
  return Object.fromEntries(sliced)
}

function resultColumns(search: PatientSearch, configured: ResultFields, levels: readonly AddressLevel[]) {
  const known = (columns: readonly string[] = []) => columns.filter(column => getAddressColumnName(levels, column))
  if (Object.keys(configured).length === 0) {
    return { address: known([search.address?.field ?? '']), person: search.customAttributes?.fields ?? [] }
  }
  const budget = Object.keys(search.programAttributes ?? {}).length > 0 ? BUDGET - 1 : BUDGET
  const sliced = sliceExtraColumns({ ...configured, address: { fields: known(configured.address?.fields) } }, budget)
  return { address: sliced.address?.fields ?? [], person: sliced.personAttributes?.fields ?? [] }
}

/** What the hospital searches by, and which columns it wants to see. */
export function searchConfigOf({ descriptor, addressLevels, genderMap, patientConfiguration }: Settings) {
  const search = descriptor.getConfigValue<PatientSearch>('patientSearch') ?? {}
  const { address, customAttributes, programAttributes } = search
  const columns = resultColumns(
    search,
    descriptor.getConfigValue<ResultFields>('patientSearchResults') ?? {},
    addressLevels,
  )
  return {
    patientIdentifierSearchConfig: { show: search.searchByPatientIdentifier ?? true },
    addressSearchConfig: { ...address, show: Boolean(address?.field) },
    customAttributesSearchConfig: { ...customAttributes, show: Boolean(customAttributes?.fields?.length) },
    programAttributesSearchConfig: { ...programAttributes, show: Boolean(programAttributes?.field) },
    addressSearchResultsConfig: columns.address,
    personSearchResultsConfig: columns.person,
    addressLevels,
    genderMap,
    extraIdentifierTypes: patientConfiguration.identifierTypes.filter(({ primary }) => primary === false),
    searchActions: descriptor.getExtensions('org.zanvik.registration.patient.search.result.action'),
    searchByIdForwardUrl: descriptor.getConfigValue<string>('searchByIdForwardUrl') ?? '/patient/{{patientUuid}}',
  }
}

export type SearchConfig = ReturnType<typeof searchConfigOf>
