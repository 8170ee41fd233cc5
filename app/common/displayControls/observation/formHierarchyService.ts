import type { Envelope } from '../../records/common'
import type { FormRecord } from '../../records/metadata'
import { diagnosticLog } from '../../util/diagnosticLog'
import { type FormControl, type FormLayout, formHierarchy, type ShownEntry } from './formHierarchy'
import type { ObservationGroup } from './groupingFunctions'

export interface FormSource {
  readonly formService: {
    getAllForms(): Promise<Envelope<readonly FormRecord[]>>
    getFormDetail(formUuid: string): Promise<Envelope<FormRecord | null | undefined>>
  }
}

async function layoutOf({ formService }: FormSource, { uuid, name }: FormRecord): Promise<FormLayout> {
  const { data } = await formService.getFormDetail(uuid)
  const text = (data?.resources?.[0] as { readonly value?: string } | undefined)?.value
  return { name, controls: (text && (JSON.parse(text) as { readonly controls?: FormControl[] }).controls) || [] }
}

/** Findings matter more than their order: a form that cannot be had is left out here, and they show without it. */
export async function layoutsOf(
  services: FormSource,
  wanted: ReadonlySet<string>,
): Promise<ReadonlyMap<string, FormLayout>> {
  const layouts = new Map<string, FormLayout>()
  const note = (failure: unknown) => diagnosticLog('A form could not be read to arrange its observations', failure)
  const all = wanted.size ? await services.formService.getAllForms().catch(note) : undefined
  await Promise.all(
    (all?.data ?? []).map(async form => {
      const key = `${form.name}.${form.version}`
      if (wanted.has(key)) await layoutOf(services, form).then(layout => layouts.set(key, layout), note)
    }),
  )
  return layouts
}

/** The groups, with what was recorded on forms arranged as those forms are. */
const build = (
  groups: readonly ObservationGroup[],
  layouts: ReadonlyMap<string, FormLayout>,
): ObservationGroup<ShownEntry>[] => groups.map(group => ({ ...group, value: formHierarchy(group.value, layouts) }))

export const formHierarchyService = { build }
