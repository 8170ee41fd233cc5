import { Http } from '../../app/common/page/http/http'
import type { FormDefinition, FormObservation } from '../formLibrary'

const http = new Http({ constants: { hostURL: '' } })

interface PublishedForms {
  readonly results: readonly { readonly resources: readonly [{ readonly value: string }] }[]
}

/** Uploads and the list of providers need a login. Whoever is logged in to the app stays so. */
async function openSession(): Promise<void> {
  const { data } = await http.get<{ authenticated: boolean }>('/openmrs/ws/rest/v1/session')
  if (!data.authenticated) await http.post('/sandbox/session')
}

/** Answers the hospital's own forms. */
export async function start(): Promise<FormDefinition[]> {
  await openSession()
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
