import { Http } from '../../app/common/page/http/http'
import { Scripts } from '../../app/common/page/scripts/scripts'
import type { FormDefinition, FormObservation, FormServices } from '../../app/components/zanvik-form-controls/src'

const constants = { hostURL: '' }
const scripts = new Scripts()
const http = new Http({ constants })

/** What a page of the app hands to its forms. */
export const services: FormServices = { constants, scripts, http }

interface PublishedForms {
  readonly results: readonly { readonly resources: readonly [{ readonly value: string }] }[]
}

/** Uploads and the list of providers need a login. Whoever is logged in to the app stays so. */
async function openSession(): Promise<void> {
  const { data } = await http.get<{ authenticated: boolean }>('/openmrs/ws/rest/v1/session')
  if (!data.authenticated) await http.post('/sandbox/session')
}

/** Gets ready as a page of the app does, and answers the hospital's own forms. */
export async function start(): Promise<FormDefinition[]> {
  await Promise.all([scripts.ready(), openSession()])
  const { data } = await http.get<PublishedForms>('/openmrs/ws/rest/v1/form')
  return data.results.map(({ resources: [{ value }] }) => JSON.parse(value))
}

/** What a server gives back after a save: voided observations are gone, new ones have identifiers. */
export const asSaved = (observations: readonly FormObservation[]): FormObservation[] =>
  observations
    .filter(({ voided }) => !voided)
    .map(observation => ({
      ...observation,
      uuid: observation.uuid ?? crypto.randomUUID(),
      ...(observation.groupMembers && { groupMembers: asSaved(observation.groupMembers) }),
    }))
