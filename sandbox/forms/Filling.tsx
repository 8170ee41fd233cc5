import { type ReactNode, useState } from 'react'
import { Button } from '../../app/common/ui/Button'
import { Notice } from '../../app/common/ui/Notice'
import { Bar, Card } from '../../app/common/ui/page'
import {
  Container,
  Form,
  type FormDefinition,
  type FormObservation,
} from '../../app/components/zanvik-form-controls/src'
import { asSaved, services } from './host'
import { Values } from './Values'

const patient = { uuid: 'patient-meena-kumari', gender: 'F', age: 34 }

/** Fails when the form cannot be set up. */
export const openForm = (
  metadata: FormDefinition,
  observations: readonly FormObservation[] = [],
  validateForm = false,
) => ({
  metadata,
  validateForm,
  container: new Container(services, { metadata, observations, patient, validateForm }),
  key: crypto.randomUUID(),
})

export type OpenForm = ReturnType<typeof openForm>

interface FillingProps {
  form: OpenForm
  onReopen: (form: OpenForm) => void
  /** Before the title. */
  back?: ReactNode
  /** Below the form. */
  children?: ReactNode
}

/** A form as a page of the app shows it, with what it would save and what it finds wrong. */
export function Filling({ form, onReopen, back, children }: FillingProps) {
  const { metadata, validateForm, container, key } = form
  const [refused, setRefused] = useState<OpenForm>()
  const reopen = (observations: readonly FormObservation[]) => onReopen(openForm(metadata, observations, validateForm))
  const save = () => {
    const { observations, errors } = container.getValue()
    if (errors) setRefused(form)
    else reopen(asSaved(observations))
  }
  return (
    <>
      <Bar title={metadata.name} subtitle={`Version ${metadata.version}`} start={back}>
        <Button onClick={() => reopen(container.getValue().observations)}>Close and reopen</Button>
        <Button kind="main" onClick={save}>
          Save
        </Button>
      </Bar>
      <main>
        {refused === form && (
          <Notice kind="bad" role="alert">
            The form has errors and was not saved.
          </Notice>
        )}
        <Card title="Form" actions={<Folding container={container} />}>
          <Form key={key} container={container} />
        </Card>
        {children}
        <Values container={container} />
      </main>
    </>
  )
}

const Folding = ({ container }: { container: Container }) => (
  <>
    <Button kind="quiet" onClick={() => container.setProperties({ collapse: false })}>
      Open all
    </Button>
    <Button kind="quiet" onClick={() => container.setProperties({ collapse: true })}>
      Close all
    </Button>
  </>
)
