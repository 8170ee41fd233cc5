/*
 * Draws the form that corrects a saved observation, once as a screen of its own and once as a
 * dialog, both on the same controller class. `Editor` waits for the controller's `edit` load and
 * then shows the date of recording above the form, while `Save` starts the controller's `save`.
 * The dialog closes only by leave of `mayClose`.
 */
import { observer } from 'mobx-react-lite'
import { ConceptSet } from '../../conceptSet/form/ConceptSet'
import { isPlain, type SavedNode } from '../../conceptSet/tree/treeNode'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { useFocusOnInputErrors } from '../../uiHelper/forms/focus'
import { useFormQuestions } from '../../uiHelper/leaving/formQuestions'
import { DateUtil } from '../../util/dates/dateUtil'
import { ControlDialog } from '../frame/ControlDialog'
import { ControlFrame } from '../frame/ControlFrame'
import { EditObservationController } from './editObservationController'
import './editObservation.css'

interface Parts {
  controller: EditObservationController
}

/** Unlike the title of a group, the label of a single field says more than the heading: it names the unit. */
const isField = (root: SavedNode | null) => root !== null && (!isPlain(root) || root.isFormElement())

const Editor = observer(function Editor({ controller, title }: Parts & { title?: string }) {
  useFormQuestions(controller)
  useFocusOnInputErrors()
  // The load can also succeed with undefined, when the observation no longer exists, hence the
  // `edit &&`. The form is inert during a save or an upload, so nobody can type what the running
  // save would miss.
  return (
    <ControlFrame title={title} className="edit-observation" load={controller.edit} empty="OBSERVATION_IS_GONE_KEY">
      {edit =>
        edit && (
          <>
            <p className="recorded soft num">{DateUtil.formatDateWithTime(edit.date)}</p>
            <div inert={controller.isBusy}>
              <ConceptSet form={edit.form} showTitle={isField(edit.form.rootObservation)} />
            </div>
          </>
        )
      }
    </ControlFrame>
  )
})

const Save = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  // There is no form while the load runs, after it has failed, or when the observation is gone,
  // and so no button either.
  if (!controller.hasForm) return null
  return (
    <Button kind="main" accessKey="s" disabled={controller.isBusy} onClick={() => void controller.save()}>
      {translate('CLINICAL_SAVE_TRANSLATION_KEY')}
    </Button>
  )
})

/** As a screen of its own. */
export const EditObservation = widget(EditObservationController, ({ controller }) => (
  <>
    <Editor controller={controller} title={controller.inputs.conceptDisplayName} />
    <div className="line">
      <span className="grow" />
      <Save controller={controller} />
    </div>
  </>
))

export const EditObservationDialog = widget(
  EditObservationController,
  observer(({ controller }: Parts) => {
    const translate = useTranslate()
    const { conceptDisplayName, onClose } = controller.inputs
    const actions = (
      <>
        {controller.refusal && (
          <p className="notice bad grow" role="alert">
            {translate(controller.refusal)}
          </p>
        )}
        <Save controller={controller} />
      </>
    )
    // Closing is only a request here: during a save `mayClose` answers false, and with unsaved
    // edits the user is asked first. Without a form `actions` is false, so neither a refusal nor
    // the button is drawn.
    return (
      <ControlDialog
        title={conceptDisplayName}
        actions={controller.hasForm && actions}
        onClose={() => controller.mayClose() && onClose?.()}
      >
        <Editor controller={controller} />
      </ControlDialog>
    )
  }),
)
