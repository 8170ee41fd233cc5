import { useEffect, useState } from 'react'
import { Load } from '../../page/load/load'
import { useServices } from '../../page/screen'
import { placeOf } from '../../util/settingPlaces'
import type { Uses } from './services'

type Services = Uses<'conceptSetService' | 'configFaults' | 'spinner'>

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
  for (const name of unknown.flat())
    services.configFaults.tell(`No concept is called "${name}"`, placeOf(settings) ?? 'the configuration')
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
