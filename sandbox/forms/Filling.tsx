import { type ReactNode, useEffect, useState } from 'react'
import { Button } from '../../app/common/ui/Button'
import { Notice } from '../../app/common/ui/Notice'
import { Bar, Card } from '../../app/common/ui/page'
import type { FormObservation } from '../formLibrary'
import { asSaved } from './host'
import { type OpenForm, openForm } from './openForm'
import { Values } from './Values'

interface FillingProps {
  form: OpenForm
  onReopen: (form: OpenForm) => void
  /** Before the title. */
  back?: ReactNode
  /** Below the form. */
  children?: ReactNode
}

/** A form, with what it would save and what it finds wrong. */
export function Filling({ form, onReopen, back, children }: FillingProps) {
  const { metadata, validateForm, container, element, show, close } = form
  const [refused, setRefused] = useState<OpenForm>()
  // Not at once: one page of React can't be taken away while another is being drawn.
  useEffect(() => () => void setTimeout(close), [close])
  const reopen = (observations: readonly FormObservation[]) => onReopen(openForm(metadata, observations, validateForm))
  const save = () => {
    const { observations, errors } = container.getValue()
    if (errors) setRefused(form)
    else reopen(asSaved(observations))
  }
  const folding = (
    <>
      <Button kind="quiet" onClick={() => show(false)}>
        Open all
      </Button>
      <Button kind="quiet" onClick={() => show(true)}>
        Close all
      </Button>
    </>
  )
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
        <Card title="Form" actions={folding}>
          <div key={element.id} ref={place => place?.append(element)} />
        </Card>
        {children}
        <Values form={form} />
      </main>
    </>
  )
}
