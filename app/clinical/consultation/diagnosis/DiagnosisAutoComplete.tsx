import type { Envelope } from '../../../common/records/common'
import type { InputAttributes } from '../../../common/uiHelper/autocomplete/Autocomplete'
import { ZanvikAutocomplete } from '../../../common/uiHelper/autocomplete/ZanvikAutocomplete'
import { mostFound } from '../../../common/util/constants/mostFound'
import type { DiagnosisSuggestion } from './suggestions'

interface Props<Index> extends InputAttributes {
  value: string
  /** For each typed text, and for a choice just before `onSelect`. */
  onChange: (text: string) => void
  source: (term: string) => Promise<Envelope>
  responseMap: (matches: unknown) => readonly DiagnosisSuggestion[]
  /** Tells `onSelect` which of several fields this is. */
  index: Index
  onSelect: (index: Index, lookup: DiagnosisSuggestion['lookup']) => void
}

/** A field that searches diagnoses from two letters on. */
export function DiagnosisAutoComplete<Index>({ index, onSelect, responseMap, source, ...attributes }: Props<Index>) {
  return (
    <ZanvikAutocomplete
      {...attributes}
      asksServer
      minLength={2}
      most={mostFound.diagnoses}
      source={({ term }) => source(term)}
      responseMap={({ data }) => responseMap(data)}
      onSelect={({ lookup }) => onSelect(index, lookup)}
    />
  )
}
