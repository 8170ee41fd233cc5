import { useEffect, useState } from 'react'
import type { ConceptSetServices } from '../../conceptSet/conceptSetServices'
import { Load } from '../../page/load/load'
import { useServices } from '../../page/screen'
import { placeOfName } from '../../util/settingPlaces'
import type { Uses } from './services'

type Services = Uses<'conceptSetService' | 'configFaults' | 'offlineService' | 'spinner'> &
  Pick<ConceptSetServices, 'knownConcepts'>

/** What a control's settings ask for by name. */
export interface NamedConcepts {
  /** Those of which the answer has nothing. */
  readonly unanswered: () => readonly (string | undefined)[]
  /** Any of the settings that name them: their file is told with a name that nobody knows. */
  readonly settings: object | null | undefined
}

export const isUnknownConcept = async ({ conceptSetService }: Uses<'conceptSetService'>, name: string) =>
  !(await conceptSetService.getConcept({ name, v: 'custom:(uuid,name)' }, true)).data.results.length

/** A device has only the concepts of its forms. Of drugs and X-rays, which it never has, the server must say. */
async function ask(services: Services, { unanswered, settings }: NamedConcepts, isOfDevice: boolean) {
  const { knownConcepts, offlineService } = services
  const isUnknown = async (name: string) =>
    isOfDevice || !offlineService.isOfflineApp()
      ? isUnknownConcept(services, name)
      : (await knownConcepts.has(name)) === false
  const names = [...new Set(unanswered())].filter(name => name !== undefined)
  const unknown = await Promise.all(names.map(async name => ((await isUnknown(name)) ? [name] : [])))
  if (!isOfDevice || !offlineService.isOfflineApp())
    for (const name of unknown.flat())
      services.configFaults.tell(`There is no concept "${name}"`, placeOfName(settings, name) ?? 'the configuration')
  return unknown.flat()
}

/**
 * The names that no concept has: for them "nothing was recorded" would be an untruth. They are looked up once there is
 * an answer that lacks them.
 * @param isOfDevice On a device the answer is its own.
 */
export function useUnknownConcepts(
  isAnswered: boolean,
  named: NamedConcepts | undefined,
  isOfDevice: () => boolean,
): Load<string[]> | null {
  const services = useServices<Services>()
  const [unknown] = useState(() => new Load(async () => (named ? ask(services, named, isOfDevice()) : [])))
  const isAsked = isAnswered && Boolean(named?.unanswered().length)
  useEffect(() => {
    if (isAsked) void services.spinner.unseen(unknown.run())
  }, [isAsked, services, unknown])
  return isAsked ? unknown : null
}
