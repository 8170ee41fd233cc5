import { createContext, useContext } from 'react'
import type { FormAccess } from '../contracts'

export const FormContext = createContext<FormAccess | null>(null)

/** True from the first change on: until then only added instances show their error marks. */
export const MarksContext = createContext(false)

/** The form around a control. */
export function useForm(): FormAccess {
  const form = useContext(FormContext)
  if (!form) throw new Error('A control must stand in a form')
  return form
}
