import { observer } from 'mobx-react-lite'
import { NotShown } from '../../common/page/load/Loaded'
import { widget } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Card } from '../../common/ui/page'
import { useFormQuestions } from '../../common/uiHelper/leaving/formQuestions'
import type { EnrolmentRow } from './enrolmentRow'
import { ManageProgramController } from './manageProgramController'
import { NewEnrolment } from './NewEnrolment'
import { ProgramRow } from './ProgramRow'
import './managePrograms.css'

const View = observer(({ controller }: { controller: ManageProgramController }) => {
  const translate = useTranslate()
  const { missing, rows, isReloading } = controller
  useFormQuestions(controller)
  const group = (title: string, ofKind: readonly EnrolmentRow[] = []) =>
    ofKind.length > 0 && (
      <section className="stack" aria-label={translate(title)}>
        <h2>{translate(title)}</h2>
        {ofKind.map(row => (
          <ProgramRow key={row.enrolment.uuid} controller={controller} row={row} />
        ))}
      </section>
    )
  return (
    <div className="stack manage-programs" inert={isReloading}>
      {missing && !isReloading && (
        <Card flush>
          <NotShown
            state={missing}
            needsServer="PROGRAMS_NEED_SERVER_KEY"
            failed="PROGRAMS_NOT_LOADED_KEY"
            onRetry={() => controller.load()}
          />
        </Card>
      )}
      {rows && rows.activePrograms.length + rows.endedPrograms.length === 0 && (
        <Card flush>
          <NotShown state="empty" empty="NO_ACTIVE_PASSIVE_PROGRAMS_MESSAGE" />
        </Card>
      )}
      {controller.offersEnrolment && <NewEnrolment controller={controller} />}
      {group('PROGRAM_MANAGEMENT_ACTIVE_PROGRAM_KEY', rows?.activePrograms)}
      {group('PROGRAM_MANAGEMENT_PAST_PROGRAM_KEY', rows?.endedPrograms)}
    </div>
  )
})

export const ManagePrograms = widget(ManageProgramController, View)
