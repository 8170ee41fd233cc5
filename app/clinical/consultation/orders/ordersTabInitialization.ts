import type { ClinicalServices } from '../../clinicalServices'

/** "All Orderables" holds tabs, a tab categories, a category tests and panels, and a panel its tests. */
export interface Orderable {
  readonly uuid: string
  readonly names: readonly { readonly name: string; readonly conceptNameType?: string | null }[]
  readonly conceptClass?: { readonly uuid: string; readonly name: string; readonly description?: string | null }
  readonly setMembers?: readonly Orderable[]
}

/** The tabs, by their names in single quotes. */
export type Orderables = Readonly<Record<string, Orderable>>

const NAMED = 'uuid,name:(display,uuid),names:(display,conceptNameType,name),set'
const CLASSED = `${NAMED},conceptClass:(uuid,name,description)`
const FIELDS = `custom:(${NAMED},setMembers:(${NAMED},setMembers:(${CLASSED},setMembers:(${CLASSED},setMembers:(${CLASSED})))))`

export function nameOf({ names }: Orderable): string {
  const named = (type: string) => names?.find(({ conceptNameType }) => conceptNameType === type)?.name
  return named('SHORT') ?? named('FULLY_SPECIFIED') ?? ''
}

export async function ordersTabInitialization({ conceptSetService }: ClinicalServices): Promise<Orderables> {
  const { data } = await conceptSetService.getConcept({ name: 'All Orderables', v: FIELDS })
  const tabs = (data.results[0] as Orderable | undefined)?.setMembers ?? []
  return Object.fromEntries(tabs.map(tab => [`'${nameOf(tab)}'`, tab]))
}
