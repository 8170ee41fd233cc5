import type { ComponentType } from 'react'
import { useTranslate } from '../../page/translation'
import { type ControlType, isDetails, isMultiSelect, isYesNo } from '../tree/treeNode'
import { ButtonSelect, Grid } from './ButtonSelect'
import { ConceptDropdown } from './ConceptDropdown'
import { DateTimeValue, DateValue, MonthValue } from './DateValues'
import { ImageValue, VideoValue } from './FileValues'
import { NumberValue, Stepper } from './NumberValues'
import { AnswerSearch, TagSearch } from './Searches'
import { LineValue, ReadOnlyValue, TextValue } from './TextValues'
import { type FieldNode, holderOf, type ValueProps } from './valueProps'

interface ControlKind {
  readonly Control: ComponentType<ValueProps<FieldNode>>
  /** No single input that a label could name. */
  readonly group?: boolean
  readonly wide?: boolean
}

/** Which kind of node comes to which control is settled by the node's control type. */
const kind = <Node,>(Control: ComponentType<ValueProps<Node>>, layout: Omit<ControlKind, 'Control'> = {}) =>
  ({ Control, ...layout }) as ControlKind

const NOT_SUPPORTED = "The concept data type '{{type}}' is not supported yet."

const NotSupported = ({ node }: ValueProps<FieldNode>) => (
  <p className="soft">{useTranslate()(NOT_SUPPORTED, { type: node.concept.dataType })}</p>
)

/** More buttons than these don't fit beside another field. */
const FEW_ANSWERS = 3

function buttons(node: FieldNode): ControlKind {
  const holder = holderOf(node)
  const wide = !isYesNo(holder) && (holder.concept.answers?.length ?? 0) > FEW_ANSWERS
  return kind(ButtonSelect, { group: true, wide })
}

function nativeInput(node: FieldNode): ControlKind {
  if (node.isNumeric()) return kind(node.isStepperControl() ? Stepper : NumberValue)
  if (node._isDateTimeDataType()) return kind(DateTimeValue)
  return node.conceptUIConfig.displayMonthAndYear ? kind(MonthValue, { group: true }) : kind(DateValue)
}

const unsupported = () => kind(NotSupported, { group: true })

const controls = {
  html5InputDataType: nativeInput,
  datetime: () => kind(DateTimeValue),
  text: node => ('isConciseText' in node && node.isConciseText() ? kind(LineValue) : kind(TextValue, { wide: true })),
  buttonselect: buttons,
  grid: () => kind(Grid, { group: true, wide: true }),
  dropdown: () => kind(ConceptDropdown),
  autocomplete: node => (isMultiSelect(node) ? kind(TagSearch) : kind(AnswerSearch)),
  freeTextAutocomplete: () => kind(AnswerSearch),
  autocompleteMultiSelect: () => kind(TagSearch),
  image: () => kind(ImageValue, { group: true }),
  video: () => kind(VideoValue, { group: true }),
  tabular: unsupported,
  hidden: unsupported,
  unknown: unsupported,
} satisfies Record<ControlType, (node: FieldNode) => ControlKind>

export const controlOf = (node: FieldNode): ControlKind =>
  isDetails(node) && node.isComputed() ? kind(ReadOnlyValue) : controls[node.getControlType()](node)
