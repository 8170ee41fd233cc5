import type { Results } from '../../common/records/common'
import { Constants } from '../constants'
import type { RegistrationServices } from '../registrationServices'

export interface DeathConcept {
  readonly uuid?: string
  readonly display?: string
  readonly retired?: boolean
}

/**
 * The form works without this answer, so an ended session on the server is no reason to send the clerk to the login.
 */
const IN_PASSING = { patience: Constants.patience, expected: [401] }

/** The causes of death to choose from; nothing where the hospital records no deaths. */
export async function getDeathConcepts({ constants, http }: RegistrationServices): Promise<DeathConcept[] | undefined> {
  const { data: name } = await http.get<string>(constants.globalPropertyUrl, {
    ...IN_PASSING,
    params: { property: 'concept.reasonForDeath' },
    asText: true,
  })
  if (!name) return undefined
  const { data } = await http.get<Partial<Results<{ readonly setMembers?: readonly DeathConcept[] }>>>(
    constants.conceptSearchByFullNameUrl,
    { ...IN_PASSING, params: { name, v: 'custom:(uuid,name,set,setMembers:(uuid,display,name:(uuid,name),retired))' } },
  )
  const [set] = data.results ?? []
  return set && (set.setMembers ?? []).filter(({ retired }) => !retired)
}
