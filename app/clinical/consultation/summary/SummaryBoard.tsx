import { observer } from 'mobx-react-lite'
import { NotShown } from '../../../common/page/load/Loaded'
import { screen } from '../../../common/page/screen'
import { useTranslate } from '../../../common/page/translation'
import type { DispositionRecord } from '../../../common/records/encounter'
import { Card } from '../../../common/ui/page'
import { DateUtil, type DateValue } from '../../../common/util/dates/dateUtil'
import '../boards.css'
import { NoteFields } from '../NoteFields'
import { ConsultationSummaryController } from './consultationSummaryController'
import { Diagnoses } from './Diagnoses'
import { Columns, NotedRow } from './NotedRow'
import { Observations } from './Observations'
import './summary.css'
import { Treatments } from './Treatments'

interface Props {
  controller: ConsultationSummaryController
}

function Disposition({ disposition }: { disposition: DispositionRecord | null | undefined }) {
  const translate = useTranslate()
  if (!disposition?.code || disposition.voided) return null
  const name = String(disposition.conceptName ?? disposition.code)
  const date = DateUtil.formatDateWithTime(disposition.dispositionDateTime as DateValue)
  const note = disposition.additionalObs?.find(({ voided }) => !voided)?.value as string | undefined
  return (
    <Card flush title={translate('CLINICAL_DISPOSITION_TITLE_KEY')}>
      <table>
        <Columns />
        <tbody>
          <NotedRow name={name} note={note && `${translate('CLINICAL_DISPOSITION_NOTES_KEY')} ${note}`}>
            <td colSpan={3}>
              {name} {date && <span className="soft">{translate('CLINICAL_SUMMARY_ON_KEY', { date })}</span>}
            </td>
          </NotedRow>
        </tbody>
      </table>
    </Card>
  )
}

const Empty = observer(
  ({ controller }: Props) =>
    controller.isConsultationTabEmpty() && <NotShown state="empty" empty="CLINICAL_SUMMARY_EMPTY_KEY" />,
)

const Notes = observer(({ controller }: Props) => {
  const translate = useTranslate()
  const title = translate('CLINICAL_SUMMARY_NOTES_KEY')
  return (
    <Card title={title} className="consultation-notes">
      <NoteFields
        rows={6}
        notes={controller.consultation.consultationNotes}
        title={title}
        placeholder={translate('CLINICAL_SUMMARY_NOTES_HERE_KEY')}
        onChange={(text, note) => controller.onNoteChanged(text, note)}
      />
      <Empty controller={controller} />
    </Card>
  )
})

const Findings = observer(({ controller }: Props) => <Observations groups={controller.groupedObservations} />)

export const SummaryBoard = screen(ConsultationSummaryController, ({ controller }: Props) => (
  <main className="board consultation-summary">
    <div className="stack">
      <Diagnoses controller={controller} />
      <Findings controller={controller} />
      <Disposition disposition={controller.consultation.disposition} />
      <Treatments controller={controller} />
    </div>
    <Notes controller={controller} />
  </main>
))
