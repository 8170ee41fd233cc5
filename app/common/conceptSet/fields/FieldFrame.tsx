import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react'
import { Hint } from '../../displayControls/hint/Hint'
import type { Concept } from '../../domain/conceptMapper'
import { useTranslate } from '../../page/translation'
import { classNames } from '../../ui/classNames'
import { FieldContext, useFieldNames } from '../../ui/Field'
import { ios } from '../../util/platform'
import { Description } from './Description'

interface Focusable {
  readonly label: string
  readonly uniqueId?: string
  isFocused?: boolean
  scrollToElement?: boolean
}

interface FieldFrameProps {
  node: Focusable
  /** Gives units, description and normal range. */
  concept: Concept
  showTitle: boolean
  required?: boolean
  /** What is wrong, in words. */
  error?: string
  abnormal?: boolean
  /** The control is no single input. */
  group?: boolean
  wide?: boolean
  /** Listens to the control and its buttons. */
  row?: Pick<ComponentProps<'div'>, 'onFocus' | 'onBlur'>
  /** Under the hint. */
  below?: ReactNode
  children: ReactNode
}

/** The first field of a form takes the focus once, and so does a copy that has just been added. */
function useFirstFocus(node: Focusable) {
  const frame = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!node.isFocused && !node.scrollToElement) return
    Object.assign(node, { isFocused: false, scrollToElement: false })
    if (!ios()) frame.current?.querySelector<HTMLElement>('.concept-row :is(input, select, textarea, button)')?.focus()
  }, [node])
  return frame
}

/** The label above a control with its buttons, and below it the normal range or what is wrong. */
export function FieldFrame(props: FieldFrameProps) {
  const { node, concept, showTitle, required, error, abnormal, group, wide, row, below, children } = props
  const translate = useTranslate()
  const wrong = Boolean(error)
  const names = useFieldNames({ described: true, wrong, required, id: node.uniqueId })
  const Label = group ? 'span' : 'label'
  return (
    <div
      ref={useFirstFocus(node)}
      className={classNames('field concept-field', wrong && 'wrong', abnormal && !wrong && 'abnormal', wide && 'wide')}
    >
      <div className={showTitle ? 'concept-name' : 'unseen'}>
        <Label id={names.labelId} htmlFor={group ? undefined : names.links.id}>
          {node.label}
          {concept.units && <span className="unit"> ({concept.units})</span>}
          {required && <i aria-hidden="true"> *</i>}
        </Label>
        {showTitle && concept.description && <Description label={node.label} text={concept.description} />}
      </div>
      <div className="concept-row" {...row}>
        <FieldContext value={names}>{children}</FieldContext>
      </div>
      <span className="hint" id={names.hintId}>
        {error || (
          <>
            {abnormal && `${translate('OBS_ABNORMAL_TRANSLATE_KEY')} `}
            <Hint conceptDetails={concept} />
          </>
        )}
      </span>
      {below}
    </div>
  )
}
