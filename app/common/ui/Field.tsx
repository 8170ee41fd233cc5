import { createContext, type ReactNode, useContext, useId, useMemo } from 'react'
import { classNames } from './classNames'

interface FieldLinks {
  readonly id?: string
  readonly 'aria-describedby'?: string
  readonly 'aria-invalid'?: boolean
  readonly 'aria-required'?: boolean
}

interface FieldNames {
  readonly links: FieldLinks
  readonly labelId?: string
}

/** A frame that looks otherwise than `Field` gives the control inside the names from `useFieldNames`. */
export const FieldContext = createContext<FieldNames>({ links: {} })

interface FieldState {
  /** The frame shows a hint, or what is wrong, in an element with the id `hintId`. */
  described: boolean
  wrong: boolean
  required?: boolean
  /** Of the control, where the configuration knows it by one. */
  id?: string
}

/** Ids for the parts of a frame around one control, and what the control has to say of itself. */
export function useFieldNames({ described, wrong, required, id: givenId }: FieldState) {
  const id = useId()
  return useMemo(() => {
    const hintId = `${id}-hint`
    const links = {
      id: givenId ?? id,
      'aria-describedby': described ? hintId : undefined,
      'aria-invalid': wrong || undefined,
      'aria-required': required || undefined,
    }
    return { links, labelId: `${id}-label`, hintId }
  }, [id, givenId, described, wrong, required])
}

/** What ties a control to the field around it: spread these attributes on the element that takes the focus. */
export const useFieldLinks = (): FieldLinks => useContext(FieldContext).links

/** The same for a group of buttons, which is named by the field's label. */
export function useFieldGroup() {
  const { links, labelId } = useContext(FieldContext)
  return { role: 'group', 'aria-labelledby': labelId, 'aria-describedby': links['aria-describedby'] } as const
}

interface FieldProps extends Pick<FieldState, 'id'> {
  label: ReactNode
  /** Marks the label. Whether a form refuses an empty control is up to the control. */
  required?: boolean
  hint?: ReactNode
  /** What is wrong with the value, in place of the hint. */
  error?: ReactNode
  /** The control is a group of buttons. */
  group?: boolean
  /** Takes the whole width among other fields. */
  wide?: boolean
  children: ReactNode
}

/** A label above, one control of this folder, and below it a hint or what is wrong. */
export function Field({ id, label, required, hint, error, group, wide, children }: FieldProps) {
  const text = error || hint
  const wrong = Boolean(error)
  const names = useFieldNames({ described: Boolean(text), wrong, required, id })
  return (
    <div className={classNames('field', required && 'required', wrong && 'wrong', wide && 'wide')}>
      {group ? (
        <span className="label" id={names.labelId}>
          {label}
        </span>
      ) : (
        <label htmlFor={names.links.id} id={names.labelId}>
          {label}
        </label>
      )}
      <FieldContext value={names}>{children}</FieldContext>
      {text && (
        <span className="hint" id={names.hintId}>
          {text}
        </span>
      )}
    </div>
  )
}
