import { type FormDefinition, type FormObservation, renderWithControls, unMountForm } from '../formLibrary'

const patient = { uuid: 'patient-meena-kumari', gender: 'F', age: 34 }

/** A form in an element of its own, to be put wherever the page wants it. Fails when the form can't be set up. */
export function openForm(
  metadata: FormDefinition,
  observations: readonly FormObservation[] = [],
  validateForm = false,
) {
  const element = Object.assign(document.createElement('div'), { id: crypto.randomUUID() })
  document.body.append(element)
  /** Once it is shown, only `collapse` makes a difference. */
  const show = (collapse?: boolean) =>
    renderWithControls(metadata, observations, element.id, collapse, patient, validateForm, 'en', {})
  const close = () => {
    unMountForm(element)
    element.remove()
  }
  try {
    return { metadata, validateForm, element, container: show(), show, close }
  } catch (failure) {
    close()
    throw failure
  }
}

export type OpenForm = ReturnType<typeof openForm>
