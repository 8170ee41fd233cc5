import type { StateRule, UIRouter } from '@uirouter/core'
import type { Extension } from '../../../common/appFramework/extension'
import { type QueryValue, withQuery } from '../../../common/page/http/http'
import type { ClinicalParameters } from '../../clinicalParameters'
import { DASHBOARD } from '../../routing'
import type { UrlHelper } from '../../urlHelper'

type Parameters = Partial<ClinicalParameters>

/** What tells two boards of one state apart. */
const OWN_PARAMETERS = ['conceptSetGroupName', 'tabConfigName'] as const

export const isBoard = (stateName = '') => stateName.startsWith(`${DASHBOARD}.`)

/** The route of a board, in the encounter and the enrolment that are open. */
export function boardAddress(urlHelper: UrlHelper, board: Extension, parameters: Parameters): string {
  const { dateCompleted, dateEnrolled, encounterUuid, enrollment, patientUuid, programUuid } = parameters
  const path = [urlHelper.getPatientUrl(patientUuid), board.url].filter(Boolean).join('/')
  const own = board.extensionParams as Readonly<Record<string, QueryValue>> | undefined
  const query = { encounterUuid, programUuid, enrollment, dateEnrolled, dateCompleted, ...own }
  return withQuery(urlHelper.routeOf(path), query)
}

/** The state that a route opens, if there is one. */
export function targetOf({ urlService }: UIRouter, address: string) {
  const [path = '', query] = address.split(/\?(.*)/)
  const found = urlService.match({ path, search: Object.fromEntries(new URLSearchParams(query)), hash: '' })
  const state = (found?.rule as StateRule | undefined)?.state?.name
  return state ? { state, parameters: found.match as Parameters } : undefined
}

export function isShownBy(target: ReturnType<typeof targetOf>, stateName: string, parameters: Parameters): boolean {
  const isSame = (name: keyof Parameters) => (target?.parameters[name] || null) === (parameters[name] || null)
  return target?.state === stateName && OWN_PARAMETERS.every(isSame)
}
