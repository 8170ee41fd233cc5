import type { DisplayEntry } from '../../domain/obs/observation'
import type { ObservationRecord } from '../../records/encounter'
import { groupBy } from '../../util/groupBy'
import { originOf } from './displayEntries'

/** A form, or a section or table of it, over what was recorded there. */
export class FormHeading<Entry = DisplayEntry> {
  constructor(
    readonly label: string,
    readonly groupMembers: readonly ShownEntry<Entry>[],
  ) {}
}

export type ShownEntry<Entry = DisplayEntry> = Entry | FormHeading<Entry>

export const nameOf = (entry: ShownEntry) =>
  entry instanceof FormHeading ? entry.label : String(entry.concept.shortName || entry.concept.name)

export interface FormControl {
  readonly id?: string | number
  readonly label?: { readonly value?: string }
  /** Of any kind of container. */
  readonly controls?: readonly FormControl[]
  readonly concept?: { readonly datatype?: string; readonly conceptHandler?: string }
  readonly properties?: { readonly URL?: string }
}

export interface FormLayout {
  readonly name: string
  readonly controls: readonly FormControl[]
}

interface PlaceOnForm {
  /** The form's name, "." and its version. Either may hold "." and "-". */
  readonly form: string
  /** From the outermost repeated container down to the field's own control. */
  readonly steps: readonly { readonly id: string; readonly instance: number }[]
}

interface Field<Entry> extends PlaceOnForm {
  readonly entry: Entry
}

const PATH = /^(.+?)((?:\/[^/.]+-\d+)+)$/

export function placeOnForm(formFieldPath: unknown): PlaceOnForm | undefined {
  const [, form, path] = PATH.exec(String(formFieldPath ?? '')) ?? []
  if (!form || !path) return undefined
  const steps = [...path.matchAll(/\/([^/]+)-(\d+)/g)].map(([, id = '', instance]) => ({
    id,
    instance: Number(instance),
  }))
  return { form, steps }
}

export function fieldOf<Entry extends ObservationRecord>(entry: Entry): Field<Entry> | undefined {
  const place = placeOnForm(originOf(entry).formFieldPath)
  return place && { entry, ...place }
}

const isOf = (control: FormControl, { steps }: PlaceOnForm) => steps.at(-1)?.id === String(control.id)
const holds = (control: FormControl, field: PlaceOnForm): boolean =>
  isOf(control, field) || Boolean(control.controls?.some(inner => holds(inner, field)))

/** The fields by the instance of the control that they belong to, the first instance first. */
function instancesOf<Field extends PlaceOnForm>(control: FormControl, fields: readonly Field[]): Field[][] {
  const instanceOf = ({ steps }: Field) => steps.find(({ id }) => id === String(control.id))?.instance ?? 0
  return [...groupBy(fields, instanceOf)].sort(([a], [b]) => a - b).map(([, ofInstance]) => ofInstance)
}

function underControl<Entry>(control: FormControl, fields: readonly Field<Entry>[]): ShownEntry<Entry>[] {
  return instancesOf(control, fields).flatMap(ofInstance => {
    const own = ofInstance.filter(field => isOf(control, field)).map(({ entry }) => entry)
    const inner = arrange(
      control.controls ?? [],
      ofInstance.filter(field => !isOf(control, field)),
    )
    const label = control.label?.value
    return [...own, ...(label && inner.length ? [new FormHeading(label, inner)] : inner)]
  })
}

/** In the order of the controls; what none of them claims comes last. */
export function arrange<Entry>(controls: readonly FormControl[], fields: readonly Field<Entry>[]): ShownEntry<Entry>[] {
  const claimed = groupBy(fields, field => controls.find(control => holds(control, field)))
  return [
    ...controls.flatMap(control => underControl(control, claimed.get(control) ?? [])),
    ...(claimed.get(undefined) ?? []).map(({ entry }) => entry),
  ]
}

/** The entries of one group: first those of no form, then each filled-in form under its name. Nothing is left out. */
export function formHierarchy(
  entries: readonly DisplayEntry[],
  layouts: ReadonlyMap<string, FormLayout>,
): ShownEntry[] {
  const fields = entries.flatMap(entry => fieldOf(entry) ?? [])
  const onForms = new Set(fields.map(({ entry }) => entry))
  const filled = groupBy(fields, ({ entry, form }) => `${originOf(entry).encounterUuid} ${form}`)
  const headings = [...filled.values()].map(ofForm => {
    const form = ofForm[0]?.form ?? ''
    const layout = layouts.get(form)
    return new FormHeading(layout?.name ?? form.replace(/\.[^.]*$/, ''), arrange(layout?.controls ?? [], ofForm))
  })
  return [...entries.filter(entry => !onForms.has(entry)), ...headings]
}
