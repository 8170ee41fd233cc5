import { observer } from 'mobx-react-lite'
import { Loaded } from '../../../common/page/load/Loaded'
import { screen } from '../../../common/page/screen'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { Choice } from '../../../common/ui/Choices'
import '../boards.css'
import { singlePress } from '../../../common/ui/singlePress'
import { NoteFields } from '../NoteFields'
import { NotWhileBackDating } from '../NotWhileBackDating'
import { InvestigationsSelector } from './InvestigationsSelector'
import { InvestigationController } from './investigationController'

interface Props {
  controller: InvestigationController
}

const Head = observer(({ controller }: Props) => {
  const translate = useTranslate()
  return (
    <header>
      <Choice
        options={controller.tabs.map(tab => ({ value: tab, label: translate(tab.name) }))}
        value={controller.activeTab}
        onChange={tab => tab && void controller.activateTab(tab)}
      />
      <span className="grow" />
      {controller.takesNote && (
        <Button
          aria-expanded={controller.noteState}
          disabled={!controller.isValidInvestigation()}
          onClick={singlePress(() => controller.toggleNote())}
        >
          {translate('CLINICAL_INVESTIGATIONS_ADD_NOTES_KEY')}
        </Button>
      )}
    </header>
  )
})

const LabNote = observer(({ controller }: Props) => {
  const translate = useTranslate()
  if (!controller.takesNote || !controller.noteState) return null
  return (
    <div className="in stack">
      <NoteFields
        notes={controller.consultation.labOrderNotes}
        title={translate('CLINICAL_INVESTIGATIONS_NOTE_KEY')}
        placeholder={translate('CLINICAL_INVESTIGATIONS_NOTE_HERE_KEY')}
        onChange={(text, note) => controller.onNoteChanged(text, note)}
      />
    </div>
  )
})

export const InvestigationsBoard = screen(
  InvestigationController,
  observer(({ controller }: Props) => (
    <main className="board">
      {controller.isRetrospectiveMode() && <NotWhileBackDating sentence="CLINICAL_ORDER_NOT_BACK_DATED_KEY" />}
      <section className="card investigations">
        <Head controller={controller} />
        <LabNote controller={controller} />
        <Loaded load={controller.picker} empty="CLINICAL_NO_TESTS_KEY">
          {picker => <InvestigationsSelector board={controller} picker={picker} />}
        </Loaded>
      </section>
    </main>
  )),
)
