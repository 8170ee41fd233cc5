import { lazy, Suspense, useState } from 'react'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { usePrinting } from '../frame/printing'
import type { EditInputs } from './editObservationController'

const EditObservationDialog = lazy(async () => ({ default: (await import('./EditObservation')).EditObservationDialog }))

/** Opens a filled-in template for correction. The forms' code comes only then. */
export function EditButton(inputs: EditInputs) {
  const [isOpen, setOpen] = useState(false)
  const label = useTranslate()('EDIT_FORM_KEY', { form: inputs.conceptDisplayName })
  if (usePrinting()) return null
  const dialog = (
    <Suspense>
      <EditObservationDialog {...inputs} onClose={() => setOpen(false)} />
    </Suspense>
  )
  return (
    <>
      <Button kind="quiet" icon="fa-pencil" aria-label={label} title={label} onClick={() => setOpen(true)} />
      {isOpen && dialog}
    </>
  )
}
