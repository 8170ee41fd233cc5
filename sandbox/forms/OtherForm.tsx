import { useState } from 'react'
import { Button } from '../../app/common/ui/Button'
import { Field } from '../../app/common/ui/Field'
import { Check, TextArea } from '../../app/common/ui/inputs'
import { Card } from '../../app/common/ui/page'
import type { FormDefinition, FormObservation } from '../formLibrary'

interface OtherFormProps {
  known: readonly FormDefinition[]
  onOpen: (metadata: FormDefinition, observations: readonly FormObservation[], validateForm: boolean) => void
}

/** Opens one of the known forms, or any that is pasted in. */
export function OtherForm({ known, onOpen }: OtherFormProps) {
  const [definition, setDefinition] = useState('')
  const [observations, setObservations] = useState('[]')
  const [validateForm, setValidateForm] = useState(false)
  const [error, setError] = useState('')
  const open = (read: () => FormDefinition) => {
    try {
      onOpen(read(), JSON.parse(observations), validateForm)
      setError('')
      window.scrollTo(0, 0)
    } catch (failure) {
      setError(String(failure))
    }
  }
  return (
    <Card title="Another form">
      <Field label="Saved observations" hint="A list, as JSON">
        <TextArea value={observations} onChange={setObservations} />
      </Field>
      <Check checked={validateForm} onChange={setValidateForm}>
        Check the whole form, also where nobody touched it
      </Check>
      <div className="line">
        {known.map(form => (
          <Button key={`${form.name} ${form.version}`} onClick={() => open(() => form)}>
            {form.name} {form.version}
          </Button>
        ))}
      </div>
      <Field label="Definition" hint="Any other form's resource, as JSON" error={error}>
        <TextArea value={definition} onChange={setDefinition} />
      </Field>
      <div>
        <Button onClick={() => open(() => JSON.parse(definition))}>Open the form</Button>
      </div>
    </Card>
  )
}
