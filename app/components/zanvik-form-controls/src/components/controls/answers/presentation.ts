import type { Option } from '../../../../../../common/ui/option'
import type { Answer, Told, TranslatedText } from '../../../contracts'
import { nameOf } from '../../../helpers/answers'
import type { ControlRecord } from '../../../helpers/ControlRecord'
import { useSurroundings } from '../../formContext'
import { fill, texts } from '../../texts'

/** What a control with given answers hands to the component that shows them, found under a display type. */
export interface PresentationProps<T = unknown> {
  readonly options: readonly Option<T>[]
  /** The chosen ones; at most one without `multiSelect`. */
  readonly chosen: readonly Option<T>[]
  readonly multiSelect?: boolean
  readonly enabled: boolean
  readonly hasErrors: boolean
  /** Takes the focus as it comes into view. */
  readonly autoFocus?: boolean
  /** The options are still on their way. */
  readonly isAwaited?: boolean
  readonly onValueChange: (chosen: readonly Option<T>[], told?: Told) => void
  /** The instance that is answered. */
  readonly record?: ControlRecord
}

/** The answers as options, and those of them that are chosen, in the order of their choice. */
export function present<T>(answers: readonly T[], chosen: readonly T[], label: (answer: T) => string) {
  const options = answers.map(answer => ({ value: answer, label: label(answer) }))
  return { options, chosen: chosen.flatMap(answer => options.find(({ value }) => value === answer) ?? []) }
}

export const labelOf = (answer: Answer): TranslatedText => ({
  translationKey: answer.translationKey,
  value: nameOf(answer),
})

/** Names the button that takes one of several answers back. */
export function useRemoveLabel(): (answer: string) => string {
  const { translate } = useSurroundings()
  return answer => fill(translate(texts.removeAnswer), { answer })
}
