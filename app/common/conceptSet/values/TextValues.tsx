import { observer } from 'mobx-react-lite'
import { ObservationValueMapper } from '../../domain/observationValueMapper'
import { useTranslate } from '../../page/translation'
import { useFieldLinks } from '../../ui/Field'
import { Input, TextArea } from '../../ui/inputs'
import type { SavedNode } from '../tree/treeNode'
import { holderOf, type ValueProps, writeTo } from './valueProps'

const textAttributes = ({ node, className, handleTyped }: ValueProps) => ({
  className,
  disabled: node.disabled,
  value: String(node.value ?? ''),
  onChange: writeTo(node, handleTyped),
})

export const TextValue = observer((props: ValueProps) => <TextArea {...textAttributes(props)} />)

export const LineValue = observer((props: ValueProps) => <Input autoComplete="off" {...textAttributes(props)} />)

export const ReadOnlyValue = observer(function ReadOnlyValue(props: { node: SavedNode; className?: string }) {
  const translate = useTranslate()
  const { concept, value } = holderOf(props.node)
  const text = String(ObservationValueMapper.map({ concept, value }) ?? '')
  return (
    <output id={useFieldLinks().id} className={props.className}>
      {(typeof value === 'boolean' ? translate(text) : text) || '–'}
    </output>
  )
})
