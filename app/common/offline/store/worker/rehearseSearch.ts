import { diagnosticLog } from '../../../util/diagnosticLog'
import type { StoreOperations } from '../core/operations'

let isRehearsed = false

/**
 * The browser compiles the search's code when it first runs, which takes ten times as long as a search. So that this
 * doesn't fall on the first letters that a clerk types, the opening of a patient database looks for its newest patient,
 * once on each page.
 */
export function rehearseSearch({ search }: StoreOperations): void {
  if (isRehearsed) return
  isRehearsed = true
  try {
    const [newest] = search({}).data.pageOfResults
    if (newest) search({ q: `${newest.givenName ?? ''} ${newest.identifier ?? ''}`, addressFieldName: 'cityVillage' })
  } catch (failure) {
    diagnosticLog('The patient search failed', failure)
  }
}
