import type { Extension } from '../../../common/appFramework/extension'
import { type QueryValue, withQuery } from '../../../common/page/http/http'
import type { ClinicalParameters } from '../../clinicalParameters'
import { DASHBOARD } from '../../routing'
import type { UrlHelper } from '../../urlHelper'

type Parameters = Partial<ClinicalParameters>

/** What tells two boards of one state apart. */
export const OWN_PARAMETERS = ['conceptSetGroupName', 'tabConfigName'] as const

export const isBoard = (stateName = '') => stateName.startsWith(`${DASHBOARD}.`)

/** The route of a board, in the encounter and the enrolment that are open. */
export function boardAddress(urlHelper: UrlHelper, board: Extension, parameters: Parameters): string {
  const { dateCompleted, dateEnrolled, encounterUuid, enrollment, patientUuid, programUuid } = parameters
  const path = [urlHelper.getPatientUrl(patientUuid), board.url].filter(Boolean).join('/')
  const own = board.extensionParams as Readonly<Record<string, QueryValue>> | undefined
  const query = { encounterUuid, programUuid, enrollment, dateEnrolled, dateCompleted, ...own }
  return withQuery(urlHelper.routeOf(path), query)
}
