import { useState } from 'react'
import { Button } from '../../app/common/ui/Button'
import { Field } from '../../app/common/ui/Field'
import { Check, TextArea } from '../../app/common/ui/inputs'
import { Notice } from '../../app/common/ui/Notice'
import { Bar, Card } from '../../app/common/ui/page'
import { Container, Form, type FormDefinition, type FormObservation } from '../../app/components/zanvik-form-controls/src'
import firstVisit from './firstVisit.json'
import { asSaved, services } from './host'
import { Values } from './Values'

const patient = { uuid: 'patient-meena-kumari', gender: 'F', age: 34 }

/** Any form as a page of the app shows it, with what it would save and what it finds wrong. */
export function FormsPage() {
  const [validateForm, setValidateForm] = useState(false)
  const [refused, setRefused] = useState(false)
  const open = (metadata: FormDefinition, observations: readonly FormObservation[]) => ({
    metadata,
    container: new Container(services, { metadata, observations, patient, validateForm }),
    key: crypto.randomUUID(),
  })
  const [{ metadata, container, key }, setShown] = useState(() => open(firstVisit, []))
  const show = (...form: Parameters<typeof open>) => setShown(open(...form))
  const save = () => {
    const { observations, errors } = container.getValue()
    setRefused(errors !== undefined)
    if (!errors) show(metadata, asSaved(observations))
  }
  return (
    <>
      <Bar title={metadata.name} subtitle={`Version ${metadata.version}`}>
        <Button onClick={() => show(metadata, container.getValue().observations)}>Close and reopen</Button>
        <Button kind="main" onClick={save}>
          Save
        </Button>
      </Bar>
      <main>
        {refused && (
          <Notice kind="bad" role="alert">
            The form has errors and was not saved.
          </Notice>
        )}
        <Card
          title="Form"
          actions={
            <>
              <Button kind="quiet" onClick={() => container.setProperties({ patient, validateForm, collapse: false })}>
                Open all
              </Button>
              <Button kind="quiet" onClick={() => container.setProperties({ patient, validateForm, collapse: true })}>
                Close all
              </Button>
            </>
          }
        >
          <div>
            <Form key={key} container={container} />
          </div>
        </Card>
        <Values container={container} />
        <OtherForm onOpen={show} validateForm={validateForm} onValidateForm={setValidateForm} />
      </main>
    </>
  )
}

interface OtherFormProps {
  onOpen: (metadata: FormDefinition, observations: readonly FormObservation[]) => void
  validateForm: boolean
  onValidateForm: (validateForm: boolean) => void
}

function OtherForm({ onOpen, validateForm, onValidateForm }: OtherFormProps) {
  const [definition, setDefinition] = useState('')
  const [observations, setObservations] = useState('[]')
  const [error, setError] = useState('')
  const read = () => {
    setError('')
    try {
      onOpen(JSON.parse(definition), JSON.parse(observations))
    } catch (failure) {
      setError(String(failure))
    }
  }
  return (
    <Card title="Another form">
      <Field label="Definition" hint="The form's resource, as JSON" error={error}>
        <TextArea value={definition} onChange={setDefinition} />
      </Field>
      <Field label="Saved observations" hint="A list, as JSON">
        <TextArea value={observations} onChange={setObservations} />
      </Field>
      <Check checked={validateForm} onChange={onValidateForm}>
        Check the whole form, also where nobody touched it
      </Check>
      <div>
        <Button onClick={read}>Open the form</Button>
      </div>
    </Card>
  )
}
