import { createContext, useContext } from 'react'
import type { FormAccess } from '../contracts'
import { translator } from '../helpers/translator'

export const FormContext = createContext<FormAccess | null>(null)

/** True from the first change on: until then only added instances show their error marks. */
export const MarksContext = createContext(false)

/** What tells a refused save from the one before. Absent until there is one. */
export const RefusalContext = createContext<object | undefined>(undefined)

/** The form around a control. */
export function useForm(): FormAccess {
  const form = useContext(FormContext)
  if (!form) throw new Error('A control must stand in a form')
  return form
}

/** The texts and lists that a control needs wherever it stands. */
export type Surroundings = Pick<FormAccess, 'translate' | 'getResults'>

let page: Surroundings = {
  translate: translator(),
  getResults: () => Promise.reject(new Error('The page has not published the form controls')),
}

/** Gives the controls that stand in no form their way to the server. */
export function surroundWith(surroundings: Partial<Surroundings>): void {
  page = { ...page, ...surroundings }
}

/** Those of the form around a control, or else the page's. */
export const useSurroundings = (): Surroundings => useContext(FormContext) ?? page
