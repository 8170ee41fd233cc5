import { observer } from 'mobx-react-lite'
import { type ComponentType, useState } from 'react'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { EditButton } from '../editObservation/EditButton'
import { ControlDialog } from '../frame/ControlDialog'
import { ControlFrame } from '../frame/ControlFrame'
import { templateName } from '../frame/conceptNames'
import { Line } from '../frame/Line'
import { usePrinting } from '../frame/printing'
import { useAllOf, useTitle } from '../frame/titles'
import { ZanvikObservation } from '../observation/ZanvikObservation'
import { FormsController, type FormsInputs } from './formsController'
import type { FilledForm } from './visitFormService'

interface FormProps {
  form: FilledForm
  controller: FormsController
}

function ViewButton({ form, controller }: FormProps) {
  const { concept, encounterUuid, uuid } = form
  const [isOpen, setOpen] = useState(false)
  const label = useTranslate()('VIEW_FORM_KEY', { form: templateName(concept) })
  const config = { showGroupDateTime: false, encounterUuid, observationUuid: uuid }
  return (
    <>
      <Button kind="quiet" icon="fa-eye" aria-label={label} title={label} onClick={() => setOpen(true)} />
      {isOpen && (
        <ControlDialog title={`${concept.displayString} · ${controller.dateOf(form)}`} onClose={() => setOpen(false)}>
          <ZanvikObservation patient={controller.inputs.patient} config={config} />
        </ControlDialog>
      )}
    </>
  )
}

function FormLine({ form, controller }: FormProps) {
  const name = templateName(form.concept)
  return (
    <Line cells={4}>
      <th scope="row">{name}</th>
      <td className="r num soft">{controller.dateOf(form)}</td>
      {!usePrinting() && (
        <>
          <td className="with-button">{controller.offersView && <ViewButton form={form} controller={controller} />}</td>
          <td className="with-button">
            <EditButton observation={form} conceptSetName={form.concept.displayString} conceptDisplayName={name} />
          </td>
        </>
      )}
    </Line>
  )
}

/** The templates that were filled in for a patient, each to be viewed or edited. */
export const FormsTable: ComponentType<FormsInputs> = widget(
  FormsController,
  observer(({ controller }: { controller: FormsController }) => {
    const { patient, section, isOnDashboard } = controller.inputs
    const title = useTitle(section)
    const latestVisits = controller.enrollment ? 'enrolment' : section.dashboardConfig?.maximumNoOfVisits
    const details = { title: useAllOf(title), content: <FormsTable patient={patient} section={section} /> }
    return (
      <ControlFrame
        {...(isOnDashboard && { title, details })}
        load={controller.forms}
        concepts={controller.concepts}
        fromServer={patient.uuid}
        empty="NO_DATA_MESSAGE"
        latestVisits={latestVisits}
      >
        {forms => (
          <table className="lines">
            {forms.map(form => (
              <FormLine key={form.uuid} form={form} controller={controller} />
            ))}
          </table>
        )}
      </ControlFrame>
    )
  }),
)
