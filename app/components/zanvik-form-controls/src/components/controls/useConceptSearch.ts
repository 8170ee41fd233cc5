import { useEffect, useState } from 'react'
import type { Option } from '../../../../../common/ui/option'
import type { Answer } from '../../contracts'
import { useForm } from '../formContext'

interface FoundConcept extends Answer {
  readonly display: string
}

const CONCEPTS = '/openmrs/ws/rest/v1/concept?v=full&q='

/** The concepts that the server finds for a text; none without a text or an answer. */
export function useConceptSearch(text: string | undefined): readonly Option<FoundConcept>[] {
  const { get } = useForm()
  const [found, setFound] = useState<readonly FoundConcept[]>([])
  useEffect(() => {
    if (text === undefined) return
    let isWanted = true
    const show = (concepts: readonly FoundConcept[]) => isWanted && setFound(concepts)
    get<{ results: FoundConcept[] }>(CONCEPTS + encodeURIComponent(text)).then(
      ({ results }) => show(results),
      () => show([]),
    )
    return () => {
      isWanted = false
      setFound([])
    }
  }, [get, text])
  return found.map(concept => ({ value: concept, label: concept.display }))
}
