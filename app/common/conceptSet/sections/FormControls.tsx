import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { ErrorBoundary } from '../../page/errorBoundary'
import { Loaded, NotShown } from '../../page/load/Loaded'
import type { FormOpening, ObservationForm } from './observationForm'

/** Draws the data-defined form of a section, and opens it if nobody has. */
export const FormControls = observer(function FormControls(props: FormOpening & { form: ObservationForm }) {
  const { form: section, patient, day, validateForm } = props
  useEffect(() => {
    if (!section.content) void section.open({ patient, day, validateForm })
  }, [section, patient, day, validateForm])
  return (
    <div id={section.formUuid}>
      {section.content ? (
        <Loaded load={section.content} failed="OBS_FORM_NOT_OPENED_KEY">
          {({ Form, container }) => (
            <ErrorBoundary>
              <Form container={container} />
            </ErrorBoundary>
          )}
        </Loaded>
      ) : (
        <NotShown state="loading" />
      )}
    </div>
  )
})
