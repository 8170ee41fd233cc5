import type { Option } from '../../../../../common/ui/option'

/** What a control with given answers hands to the component that shows them, found under a display type. */
export interface PresentationProps<T = unknown> {
  readonly options: readonly Option<T>[]
  /** The chosen ones; at most one without `multiSelect`. */
  readonly chosen: readonly Option<T>[]
  readonly multiSelect?: boolean
  readonly enabled: boolean
  readonly hasErrors: boolean
  readonly onValueChange: (chosen: readonly Option<T>[]) => void
}

/** The answers as options, and those of them that are chosen, in the order of their choice. */
export function present<T>(answers: readonly T[], chosen: readonly T[], label: (answer: T) => string) {
  const options = answers.map(answer => ({ value: answer, label: label(answer) }))
  return { options, chosen: chosen.flatMap(answer => options.find(({ value }) => value === answer) ?? []) }
}
