import { render } from '@testing-library/react'
import { Scripts } from '../../../../../common/page/scripts/scripts'
import type { ControlDefinition, FormObservation, FormServices } from '../../contracts'
import { aForm, aHost } from '../../testForms'
import { Container, type FormSettings } from '../Container'
import { Form } from '../Form'
import '.'

const scripts = new Scripts()
await scripts.ready()

interface Given extends FormSettings {
  readonly observations?: readonly FormObservation[]
  readonly http?: Partial<FormServices['http']>
  /** Runs when the form is opened. */
  readonly script?: string
}

/** Draws a form with the controls as they are, for tests. */
export function showForm(controls: ControlDefinition[], { observations = [], http, script, ...settings }: Given = {}) {
  const host = aHost(scripts)
  const container = new Container(
    { ...host, http: { ...host.http, ...http } },
    { metadata: aForm(controls, script), observations, ...settings },
  )
  render(<Form container={container} />)
  return {
    container,
    /** What each control would save, by its place below the form. */
    values: () =>
      Object.fromEntries(
        container.getValue().observations.map(({ formFieldPath, value }) => [formFieldPath?.split('.2/')[1], value]),
      ),
    errors: () =>
      container
        .getValue()
        .errors?.flat()
        .map(({ message }) => message),
  }
}
