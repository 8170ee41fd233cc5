import { useTranslate } from '../../page/translation'

/** The sentence that tells of a search which left out older visits. */
export function useSearchedVisits(latestVisits: number | null | undefined): string | undefined {
  const translate = useTranslate()
  if (!latestVisits) return undefined
  return translate(latestVisits === 1 ? 'ONLY_LATEST_VISIT_KEY' : 'ONLY_LATEST_VISITS_KEY', { count: latestVisits })
}
