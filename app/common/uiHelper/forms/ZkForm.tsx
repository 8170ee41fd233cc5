import { type ComponentProps, type FormEvent, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { classNames } from '../../ui/classNames'

interface ZkFormProps extends Omit<ComponentProps<'form'>, 'onSubmit'> {
  /** Runs only when every field is valid. */
  onSubmit: () => unknown
  /** Waited for before the fields are judged: what was typed last may still be looked up. */
  settled?: () => Promise<unknown>
  /** The browser may fill in values by itself, without telling anybody. */
  autofillable?: boolean
}

/**
 * A form that, submitted with invalid fields, marks them all and leads to the first, where the browser says what is
 * wrong.
 */
export function ZkForm({ onSubmit, settled, autofillable, className, ...attributes }: ZkFormProps) {
  const [refused, setRefused] = useState(false)
  const latest = useRef(onSubmit)
  useLayoutEffect(() => {
    latest.current = onSubmit
  })
  const judge = (form: HTMLFormElement) => {
    const valid = form.reportValidity()
    setRefused(!valid)
    if (valid) latest.current()
  }
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    const form = event.currentTarget
    if (autofillable)
      for (const input of form.querySelectorAll('input'))
        flushSync(() => input.dispatchEvent(new Event('input', { bubbles: true })))
    // Whoever has left the page meanwhile saves nothing any more.
    if (settled) void settled().finally(() => form.isConnected && judge(form))
    else judge(form)
  }
  return (
    <form
      {...attributes}
      noValidate
      className={classNames(className, refused && 'submitted-with-error')}
      onSubmit={submit}
    />
  )
}
