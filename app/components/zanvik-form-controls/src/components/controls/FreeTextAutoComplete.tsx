import { matching } from '../../../../../common/ui/option'
import { SuggestInput } from '../../../../../common/ui/SuggestInput'
import type { PresentationProps } from './presentation'

/** Text of the person's own, with known ones on offer. */
export function FreeTextAutoComplete({ options, chosen, enabled, onValueChange }: PresentationProps<string>) {
  const text = chosen[0]?.label ?? ''
  const type = (typed: string) => onValueChange(typed ? [{ value: typed, label: typed }] : [])
  return <SuggestInput text={text} onText={type} options={matching(options, text)} onChoose={option => onValueChange([option])} disabled={!enabled} />
}
