/*
 * Draws the board on which the patient's next step is chosen and a note on it is written. The
 * fields hold no state of their own: they read the controller, pass what is chosen or typed to
 * choose and writeNote, and are drawn again when what they read changes. They stand outside
 * Loaded, whose child draws nothing, so a recorded disposition stays visible while the choices
 * load or cannot be had.
 */
import { observer } from 'mobx-react-lite'
import { Loaded } from '../../../common/page/load/Loaded'
import { screen } from '../../../common/page/screen'
import { useTranslate } from '../../../common/page/translation'
import { Field } from '../../../common/ui/Field'
import { Select, TextArea } from '../../../common/ui/inputs'
import { Notice } from '../../../common/ui/Notice'
import { Card } from '../../../common/ui/page'
import { NotWhileBackDating } from '../NotWhileBackDating'
import { DispositionController } from './dispositionController'

/**
 * The text area is locked on stricter terms than the select: canWriteNote also needs a chosen code
 * and a concept for the note. Emptying the choice therefore disables the note at once.
 */
const Fields = observer(({ controller }: { controller: DispositionController }) => {
  const translate = useTranslate()
  return (
    <div className="in fields">
      <Field label={translate('CLINICAL_DISPOSITION_TYPE_KEY')}>
        <Select
          empty=""
          options={controller.dispositionActions.map(({ code, name }) => ({ value: code, label: name }))}
          value={controller.dispositionCode}
          onChange={code => controller.choose(code)}
          disabled={!controller.canChange}
        />
      </Field>
      <Field wide label={translate('CLINICAL_DISPOSITION_NOTES_KEY')}>
        {controller.showWarningForEarlierDispositionNote() && (
          <Notice kind="wait" role="status">
            {translate('CLINICAL_DISPOSITION_NOTE_GOES_KEY')}
          </Notice>
        )}
        <TextArea
          value={controller.dispositionNote}
          onChange={text => controller.writeNote(text)}
          disabled={!controller.canWriteNote}
        />
      </Field>
    </div>
  )
})

/**
 * In retrospective mode the fields stay below the notice but are disabled, because canChange is
 * then false.
 */
export const DispositionBoard = screen(
  DispositionController,
  observer(({ controller }: { controller: DispositionController }) => (
    <main className="board">
      {controller.isRetrospectiveMode() && <NotWhileBackDating sentence="CLINICAL_DISPOSITION_NOT_BACK_DATED_KEY" />}
      <Card flush id="disposition" title={useTranslate()('CLINICAL_DISPOSITION_TITLE_KEY')}>
        <Fields controller={controller} />
        <Loaded
          load={controller.choices}
          empty="CLINICAL_DISPOSITION_NO_CHOICES_KEY"
          needsServer="CLINICAL_DISPOSITION_NEEDS_SERVER_KEY"
        >
          {() => null}
        </Loaded>
      </Card>
    </main>
  )),
)
