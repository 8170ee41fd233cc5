import { useState } from 'react'
import { Button } from '../../app/common/ui/Button'
import { Notice } from '../../app/common/ui/Notice'
import { Bar, Card } from '../../app/common/ui/page'
import {
  Container,
  Form,
  type FormDefinition,
  type FormObservation,
} from '../../app/components/zanvik-form-controls/src'
import firstVisit from './firstVisit.json'
import { asSaved, services } from './host'
import { OtherForm } from './OtherForm'
import { Values } from './Values'

const patient = { uuid: 'patient-meena-kumari', gender: 'F', age: 34 }

const open = (metadata: FormDefinition, observations: readonly FormObservation[], validateForm: boolean) => ({
  metadata,
  validateForm,
  container: new Container(services, { metadata, observations, patient, validateForm }),
  key: crypto.randomUUID(),
  isRefused: false,
})

/** Any form as a page of the app shows it, with what it would save and what it finds wrong. */
export function FormsPage({ published }: { published: readonly FormDefinition[] }) {
  const [shown, setShown] = useState(() => open(firstVisit, [], false))
  const { metadata, validateForm, container } = shown
  const reopen = (observations: readonly FormObservation[]) => setShown(open(metadata, observations, validateForm))
  const save = () => {
    const { observations, errors } = container.getValue()
    if (errors) setShown({ ...shown, isRefused: true })
    else reopen(asSaved(observations))
  }
  return (
    <>
      <Bar title={metadata.name} subtitle={`Version ${metadata.version}`}>
        <Button onClick={() => reopen(container.getValue().observations)}>Close and reopen</Button>
        <Button kind="main" onClick={save}>
          Save
        </Button>
      </Bar>
      <main>
        {shown.isRefused && (
          <Notice kind="bad" role="alert">
            The form has errors and was not saved.
          </Notice>
        )}
        <Card title="Form" actions={<Folding container={container} />}>
          <Form key={shown.key} container={container} />
        </Card>
        <OtherForm known={[firstVisit, ...published]} onOpen={(...form) => setShown(open(...form))} />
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
