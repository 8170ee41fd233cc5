import { observer } from 'mobx-react-lite'
import { useRef } from 'react'
import { useTranslate } from '../../page/translation'
import { afterPress } from '../../ui/afterPress'
import { Button } from '../../ui/Button'
import { Input } from '../../ui/inputs'
import { isValue } from '../tree/values'
import { stepped } from './stepping'
import { holderOf, type ValueProps } from './valueProps'

/**
 * It has no `min` and `max`: a form around it would refuse what is only outside the normal range. A number that is
 * corrected is empty or another one for a moment. The rules hear of it once the field is left: they would clear what was
 * entered in other fields.
 */
export const NumberValue = observer(function NumberValue({ node, className, handleUpdate }: ValueProps) {
  const correction = useRef<'none' | 'begun' | 'untold'>('none')
  return (
    <Input
      type="number"
      className={className}
      disabled={node.disabled}
      value={node.value as string | number | undefined}
      onFocus={() => {
        correction.current = isValue(node.value) ? 'begun' : 'none'
      }}
      onChange={text => {
        node.value = text
        if (correction.current === 'none') handleUpdate()
        else correction.current = 'untold'
      }}
      onBlur={() => {
        if (correction.current === 'untold') afterPress(handleUpdate)
        correction.current = 'none'
      }}
    />
  )
})

export const Stepper = observer(function Stepper(props: ValueProps) {
  const { node, handleUpdate } = props
  const translate = useTranslate()
  const button = (step: 1 | -1, icon: string, key: string) => (
    <Button
      className="concept-tool"
      icon={icon}
      aria-label={translate(key, { label: node.label })}
      disabled={node.disabled}
      onClick={() => {
        node.value = stepped(node.value, step, holderOf(node).concept) ?? node.value
        handleUpdate()
      }}
    />
  )
  return (
    <span className="parts">
      {button(-1, 'fa-minus', 'OBS_STEP_DOWN_KEY')}
      <NumberValue {...props} />
      {button(1, 'fa-plus', 'OBS_STEP_UP_KEY')}
    </span>
  )
})
