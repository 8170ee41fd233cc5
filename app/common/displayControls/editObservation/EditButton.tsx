import { useState } from 'react'
import { fetchedCode } from '../../page/http/fetchedCode'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { usePrinting } from '../frame/printing'
import type { EditInputs } from './editObservationController'

/** Opens a filled-in template for correction. The forms' code comes only then. */
export function EditButton(inputs: EditInputs) {
  const [code, setCode] = useState<typeof import('./EditObservation')>()
  const label = useTranslate()('EDIT_FORM_KEY', { form: inputs.conceptDisplayName })
  if (usePrinting()) return null
  const open = async () => setCode(await fetchedCode(import('./EditObservation')))
  return (
    <>
      <Button kind="quiet" icon="fa-pencil" aria-label={label} title={label} onClick={() => void open()} />
      {code && <code.EditObservationDialog {...inputs} onClose={() => setCode(undefined)} />}
    </>
  )
}
