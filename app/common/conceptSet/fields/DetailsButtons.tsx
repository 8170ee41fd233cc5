import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../page/translation'
import { classNames } from '../../ui/classNames'
import { singlePress } from '../../ui/singlePress'
import type { ObservationNode } from '../tree/observationNode'

interface DetailsButtonsProps {
  node: ObservationNode
  hideAbnormalButton: boolean
  handleUpdate: () => void
}

/** What can be said of a value beside it: that typed text is meant, that it is abnormal, that nobody knows it. */
export const DetailsButtons = observer(function DetailsButtons(props: DetailsButtonsProps) {
  const { node, hideAbnormalButton, handleUpdate } = props
  const translate = useTranslate()
  const { abnormalObs, unknownObs, disabled } = node
  const hasValue = node.atLeastOneValueSet()
  const mark = (text: string, state: { isOn: boolean; isOff?: boolean; className?: string }, toggle: () => void) => (
    <button
      type="button"
      className={classNames('choice', state.className)}
      aria-pressed={state.isOn}
      disabled={disabled || state.isOff}
      onClick={singlePress(() => {
        toggle()
        handleUpdate()
      })}
    >
      {text}
    </button>
  )
  const acceptance = {
    isOn: node.markedAsNonCoded,
    className: classNames(!node.isValidFreeTextAutocomplete() && 'illegalValue'),
  }
  const abnormality = { isOn: abnormalObs?.value === true, isOff: !hasValue, className: 'concept-abnormal' }
  return (
    <>
      {node.getControlType() === 'freeTextAutocomplete' &&
        mark(translate('Accept'), acceptance, () => node.markAsNonCoded())}
      {abnormalObs &&
        !node.isComputed() &&
        !hideAbnormalButton &&
        mark(translate('OBS_ABNORMAL_TRANSLATE_KEY'), abnormality, () => node.toggleAbnormal())}
      {unknownObs &&
        mark(translate('OBS_UNKNOWN_TRANSLATE_KEY'), { isOn: unknownObs.value === true, isOff: hasValue }, () =>
          node.toggleUnknown(),
        )}
    </>
  )
})
