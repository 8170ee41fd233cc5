import type { Results } from '../../common/records/common'
import { inPassing } from '../inPassing'
import type { RegistrationServices } from '../registrationServices'

export interface DeathConcept {
  readonly uuid?: string
  readonly display?: string
  readonly retired?: boolean
}

/** The causes of death to choose from; nothing where the hospital records no deaths. */
export async function getDeathConcepts({ constants, http }: RegistrationServices): Promise<DeathConcept[] | undefined> {
  const { data: name } = await inPassing(http).get<string>(constants.globalPropertyUrl, {
    params: { property: 'concept.reasonForDeath' },
    asText: true,
  })
  if (!name) return undefined
  const { data } = await inPassing(http).get<Partial<Results<{ readonly setMembers?: readonly DeathConcept[] }>>>(
    constants.conceptSearchByFullNameUrl,
    { params: { name, v: 'custom:(uuid,name,set,setMembers:(uuid,display,name:(uuid,name),retired))' } },
  )
  const [set] = data.results ?? []
  return set && (set.setMembers ?? []).filter(({ retired }) => !retired)
}
