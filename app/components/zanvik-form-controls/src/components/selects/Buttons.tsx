import type { Option } from '../../../../../common/ui/option'
import { Button } from '../controls/answers/Button'
import { type ChoiceProps, useOwnChoice } from './useOwnChoice'

interface ButtonsProps<T extends object> extends ChoiceProps<T | readonly T[]> {
  readonly options: readonly T[]
  readonly multiSelect?: boolean
  /** The field by which an option is known, and the one that is shown. */
  readonly valueKey?: string
  readonly nameKey?: string
  readonly enabled?: boolean
}

type Given = Pick<ChoiceProps<unknown>, 'validate' | 'value'>

/** A host may draw its page anew at any time, long before anybody has answered. */
const isChecked = (before: Given, { validate, value }: Given) =>
  Boolean(validate) || JSON.stringify(before.value) !== JSON.stringify(value)

/** One button for each option, outside of a form. */
export function Buttons<T extends object>(props: ButtonsProps<T>) {
  const { options, multiSelect, valueKey = 'value', nameKey = 'name', enabled = true } = props
  const { value, hasErrors, choose } = useOwnChoice(props, isChecked)
  const idOf = (record: T): unknown => Reflect.get(record, valueKey)
  const shown = options.map(record => ({ value: record, label: String(Reflect.get(record, nameKey) ?? '') }))
  const held = [value ?? []].flat() as T[]
  const chosen = held.flatMap(record => shown.find(option => idOf(option.value) === idOf(record)) ?? [])
  const onValueChange = (next: readonly Option<T>[]) => {
    const records = next.map(option => option.value)
    choose(multiSelect ? records : records[0])
  }
  return <Button options={shown} {...{ chosen, multiSelect, enabled, hasErrors, onValueChange }} />
}
