import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { Input } from '../../ui/inputs'
import { stepped } from './stepping'
import { holderOf, type ValueProps, writeTo } from './valueProps'

/** It has no `min` and `max`: a form around it would refuse what is only outside the normal range. */
export const NumberValue = observer(function NumberValue({ node, className, handleEntered }: ValueProps) {
  return (
    <Input
      type="number"
      className={className}
      disabled={node.disabled}
      value={node.value as string | number | undefined}
      onChange={writeTo(node, handleEntered)}
    />
  )
})

export const Stepper = observer(function Stepper(props: ValueProps) {
  const { node, handleStepped } = props
  const translate = useTranslate()
  const button = (step: 1 | -1, icon: string, key: string) => (
    <Button
      className="concept-tool"
      icon={icon}
      aria-label={translate(key, { label: node.label })}
      disabled={node.disabled}
      onClick={() => {
        node.value = stepped(node.value, step, holderOf(node).concept) ?? node.value
        handleStepped()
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
