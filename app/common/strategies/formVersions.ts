import type { ObservationRecord } from '../records/encounter'
import type { FormRecord } from '../records/metadata'
import { groupBy } from '../util/groupBy'

const isNumber = (version: string) => Number.isFinite(Number(version))

const isLater = ({ version }: FormRecord, than: FormRecord) =>
  isNumber(version) && isNumber(than.version) ? Number(version) > Number(than.version) : version > than.version

/** The latest version of each form; but a form that these observations were entered in keeps its version. */
export function formsToOffer(forms: readonly FormRecord[], observations: readonly ObservationRecord[]): FormRecord[] {
  const used = new Set(observations.map(({ formFieldPath }) => String(formFieldPath).split('/')[0]))
  return [...groupBy(forms, form => form.name).values()].map(versions => {
    const latest = versions.reduce((best, form) => (isLater(form, best) ? form : best))
    const { uuid, version } = versions.findLast(form => used.has(`${form.name}.${form.version}`)) ?? latest
    return { ...latest, uuid, version }
  })
}
