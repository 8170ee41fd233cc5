import { useEffect, useState } from 'react'
import { fetchedCode } from '../../page/http/fetchedCode'
import type { EditInputs } from './editObservationController'

/** For markup: the forms' code comes only where a page has this element. */
export function EditObservationInMarkup(inputs: EditInputs) {
  const [code, setCode] = useState<typeof import('./EditObservation')>()
  useEffect(() => void fetchedCode(import('./EditObservation')).then(setCode), [])
  return code ? <code.EditObservation {...inputs} /> : null
}
