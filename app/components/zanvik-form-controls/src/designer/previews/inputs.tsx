/** Previews of plain inputs. What is typed into them is neither stored nor written. */
import { type ComponentType, type ReactNode, type Ref, useImperativeHandle } from 'react'
import { useFieldGroup } from '../../../../../common/ui/Field'
import { getRange } from '../../components/controls/range'
import type { Answer } from '../../contracts'
import { nameOf } from '../../helpers/answers'
import type { Draft, PreviewProps, Writer } from '../contracts'

/** The designer view of a datatype: it draws its preview, and writes the definition as `write` makes it. */
export function datatypeDesigner(
  Preview: (props: PreviewProps) => ReactNode,
  write = (metadata: Draft) => metadata,
): ComponentType<PreviewProps> {
  // The ref is split off here, so the preview never receives it; the handle is attached by this
  // wrapper instead.
  return function DatatypeDesigner({ ref, ...props }) {
    // Without a dependency list the handle is renewed after each render, so getJsonDefinition
    // writes the metadata of the latest render and not of the first.
    useImperativeHandle(ref, () => ({ getJsonDefinition: () => write(props.metadata) }))
    return <Preview {...props} />
  }
}

/**
 * Calls a hook, so it may run only while a component renders. The id it takes from the surrounding
 * field group is what names the input for screen readers.
 */
const useName = () => ({ 'aria-labelledby': useFieldGroup()['aria-labelledby'], className: 'input' })

const PlainInput = ({ type, disabled }: { type: string; disabled?: boolean }) => (
  <input {...useName()} type={type} disabled={disabled} />
)

export const TextBoxDesigner = datatypeDesigner(function TextPreview() {
  return (
    <div className="obs-comment-section-wrap">
      <textarea {...useName()} rows={2} />
    </div>
  )
})

/**
 * getRange is hung on the component itself, so whoever holds the designer can compute the same
 * range text without importing the helper. Object.assign returns the same function, which still
 * renders as usual.
 */
export const NumericBoxDesigner = Object.assign(
  datatypeDesigner(({ lowNormal, hiNormal }) => {
    const range = getRange(lowNormal, hiNormal)
    return (
      <div className="fl">
        <PlainInput type="number" />
        {range && <span className="form-builder-valid-range">{range}</span>}
      </div>
    )
  }),
  { getRange },
)

export const DateDesigner = datatypeDesigner(() => <PlainInput type="date" />)

export const DateTimeDesigner = datatypeDesigner(() => (
  <div className="fl">
    <PlainInput type="date" />
    <PlainInput type="time" />
  </div>
))

/**
 * Not made by datatypeDesigner, so it takes no ref and offers no getJsonDefinition.
 */
export const ImageDesigner = () => (
  <div className="fl complex-component-designer">
    <PlainInput type="file" disabled />
  </div>
)

export const VideoDesigner = ImageDesigner

export interface OptionsProps {
  readonly options: readonly Answer[]
  readonly ref?: Ref<Writer<readonly Answer[]>>
}

/**
 * The position keeps keys distinct when two options share a name: two called "Yes" become "0 Yes"
 * and "1 Yes".
 */
const keyOf = (option: Answer, position: number) => `${position} ${nameOf(option)}`

/** A row of buttons that do nothing. */
export function ButtonDesigner({ options, ref }: OptionsProps) {
  // Hands back the very options it was given, since nothing in the row can change them.
  useImperativeHandle(ref, () => ({ getJsonDefinition: () => options }))
  return (
    <div className="form-control-buttons choices">
      {options.map((option, position) => (
        <button key={keyOf(option, position)} type="button" className="choice">
          {nameOf(option)}
        </button>
      ))}
    </div>
  )
}

/**
 * The shared name, the control's id, lets the browser keep one choice at a time within a control.
 * A definition without options draws nothing.
 */
export const RadioButtonDesigner = datatypeDesigner(({ metadata: { id, options = [] } }) =>
  options.map((option, position) => (
    <label key={keyOf(option, position)} className="option-list">
      <input type="radio" name={id} value={String(option.value)} />
      {nameOf(option)}
    </label>
  )),
)
