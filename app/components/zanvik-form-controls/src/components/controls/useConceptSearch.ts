import { useEffect, useState } from 'react'
import type { Option } from '../../../../../common/ui/option'
import type { Answer } from '../../contracts'
import { useForm } from '../formContext'

export interface FoundConcept extends Answer {
  readonly display: string
}

const CONCEPTS = '/openmrs/ws/rest/v1/concept?v=full&q='

/** The concepts that the server finds for a text; none without a text or an answer. */
export function useConceptSearch(text: string | undefined): readonly Option<FoundConcept>[] {
  const { getResults } = useForm()
  const [found, setFound] = useState<readonly FoundConcept[]>([])
  useEffect(() => {
    if (text === undefined) return
    let isWanted = true
    const show = (concepts: readonly FoundConcept[]) => isWanted && setFound(concepts)
    getResults<FoundConcept>(CONCEPTS + encodeURIComponent(text)).then(show, () => show([]))
    return () => {
      isWanted = false
      setFound([])
    }
  }, [getResults, text])
  return found.map(concept => ({ value: concept, label: concept.display }))
}
