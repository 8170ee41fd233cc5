import { useEffect, useState } from 'react'
import { Load } from '../../page/load/load'
import { useServices } from '../../page/screen'
import { placeOfName } from '../../util/settingPlaces'
import type { Uses } from './services'

type Services = Uses<'conceptSetService' | 'configFaults' | 'offlineService' | 'spinner'>

/** What a control's settings ask for by name. */
export interface NamedConcepts {
  /** Those of which the answer has nothing. */
  readonly unanswered: () => readonly (string | undefined)[]
  /** Any of the settings that name them: their file is told with a name that nobody knows. */
  readonly settings: object | null | undefined
}

export const isUnknownConcept = async ({ conceptSetService }: Uses<'conceptSetService'>, name: string) =>
  !(await conceptSetService.getConcept({ name, v: 'custom:(uuid,name)' }, true)).data.results.length

async function ask(services: Services, { unanswered, settings }: NamedConcepts) {
  const names = [...new Set(unanswered())].filter(name => name !== undefined)
  const unknown = await Promise.all(names.map(async name => ((await isUnknownConcept(services, name)) ? [name] : [])))
  // A device has only the concepts of its forms.
  if (!services.offlineService.isOfflineApp())
    for (const name of unknown.flat())
      services.configFaults.tell(`There is no concept "${name}"`, placeOfName(settings, name) ?? 'the configuration')
  return unknown.flat()
}

/**
 * The names that no concept has: for them "nothing was recorded" would be an untruth. They are looked up once there is
 * an answer that lacks them.
 */
export function useUnknownConcepts(isAnswered: boolean, named: NamedConcepts | undefined): Load<string[]> | null {
  const services = useServices<Services>()
  const [unknown] = useState(() => new Load(async () => (named ? ask(services, named) : [])))
  const isAsked = isAnswered && Boolean(named?.unanswered().length)
  useEffect(() => {
    if (isAsked) void services.spinner.unseen(unknown.run())
  }, [isAsked, services, unknown])
  return isAsked ? unknown : null
}
