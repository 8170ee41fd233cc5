import { useTranslate } from '../../page/translation'

/** So many of the latest visits, or only what was recorded for the program that is shown. */
export type Searched = number | 'enrolment' | null

/** The sentence that tells of a search which left out other visits. */
export function useSearchedVisits(latestVisits: Searched | undefined): string | undefined {
  const translate = useTranslate()
  if (!latestVisits) return undefined
  if (latestVisits === 'enrolment') return translate('ONLY_ENROLMENT_KEY')
  return translate(latestVisits === 1 ? 'ONLY_LATEST_VISIT_KEY' : 'ONLY_LATEST_VISITS_KEY', { count: latestVisits })
}
