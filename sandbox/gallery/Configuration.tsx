import { useState } from 'react'
import { ErrorBoundary } from '../../app/common/page/errorBoundary'
import { CompileHtml } from '../../app/common/page/markup/drawing'
import { Button } from '../../app/common/ui/Button'
import { Field } from '../../app/common/ui/Field'
import { TextArea } from '../../app/common/ui/inputs'
import { Notice } from '../../app/common/ui/Notice'
import { Card } from '../../app/common/ui/page'
import { services } from './services'

const CARD = '/zanvik_config/openmrs/apps/registration/registrationCardLayout/print.html'

const patient = {
  givenName: 'Meena',
  familyName: 'Kumari',
  gender: 'F',
  age: { years: 34, months: 2, days: 0 },
  image: '/images/blank-user.gif',
  primaryIdentifier: { identifier: 'GAN200900' },
  address: { cityVillage: 'Rampur', countyDistrict: 'North' },
  registrationDate: new Date(2026, 2, 5),
}

interface Outcome {
  readonly kind: 'good' | 'bad'
  readonly text: string
}

async function tryOut(text: string): Promise<Outcome> {
  await services.scripts.ready()
  try {
    return { kind: 'good', text: String(JSON.stringify(services.scripts.load(text).call('rule', [patient]))) }
  } catch (failure) {
    return { kind: 'bad', text: String(failure) }
  }
}

function Script() {
  const [text, setText] = useState('function rule(patient) {\n  return patient.age.years >= 15\n}')
  const [outcome, setOutcome] = useState<Outcome | null>(null)
  return (
    <Card title="A script" actions={<Button onClick={() => tryOut(text).then(setOutcome)}>Run</Button>}>
      <Field label="Script" hint="It gets a copy of the patient, and nothing of this page">
        <TextArea value={text} onChange={setText} spellCheck={false} />
      </Field>
      <output aria-label="Outcome">{outcome && <Notice kind={outcome.kind}>{outcome.text}</Notice>}</output>
    </Card>
  )
}

function Section() {
  const [template, setTemplate] = useState(
    '<p><b>{{ patient.givenName }}</b>, {{ patient.age | age }}, since {{ patient.registrationDate | zanvikDate }}</p>',
  )
  const print = (
    <Button icon="fa-print" onClick={() => services.printer.print(CARD, { patient })}>
      Print her card
    </Button>
  )
  return (
    <Card title="A custom section" actions={print}>
      <Field label="Markup">
        <TextArea value={template} onChange={setTemplate} spellCheck={false} />
      </Field>
      <ErrorBoundary key={template}>
        <CompileHtml template={template} values={{ patient }} />
      </ErrorBoundary>
    </Card>
  )
}

/** What an implementation supplies as text, to be tried on one patient. */
export const Configuration = () => (
  <div className="cols">
    <Script />
    <Section />
  </div>
)
