import { Timeline } from '../../common/displayControls/programs/Timeline'
import { nameOfState, recordedStates } from '../../common/domain/programs/enrolment'
import { useTranslate } from '../../common/page/translation'
import type { PatientStateRecord } from '../../common/records/program'
import { Button } from '../../common/ui/Button'
import { zkConfirmClick } from '../../common/uiHelper/leaving/confirmations'
import { DateUtil } from '../../common/util/dates/dateUtil'
import type { EnrolmentRow } from './enrolmentRow'
import type { ManageProgramController } from './manageProgramController'

export interface RowProps {
  controller: ManageProgramController
  row: EnrolmentRow
}

const day = DateUtil.formatDateWithoutTime

function StateLine({ state, onRemove }: { state: PatientStateRecord; onRemove?: () => unknown }) {
  const translate = useTranslate()
  const { startDate, endDate, auditInfo } = state
  const name = nameOfState(state)
  const time = endDate
    ? [day(startDate), translate('PROGRAM_MANAGEMENT_TO_KEY'), day(endDate)]
    : [translate('PROGRAM_MANAGEMENT_STARTED_ON_KEY'), day(startDate)]
  const signature = [
    translate('PROGRAM_MANAGEMENT_BY_KEY'),
    auditInfo?.creator?.display,
    translate('PROGRAM_MANAGEMENT_ON_KEY'),
    day(auditInfo?.dateCreated),
  ]
  return (
    <li>
      <strong>{name}</strong>
      <span>{time.join(' ')}</span>
      <span className="soft small">{auditInfo && signature.join(' ')}</span>
      {onRemove && !endDate && (
        <Button
          kind="quiet"
          danger
          icon="fa-times"
          aria-label={translate('PROGRAM_REMOVE_STATE_KEY', { state: name })}
          onClick={zkConfirmClick(onRemove, `${translate('PROGRAM_MANAGEMENT_DO_YOU_WANT_TO_REMOVE_KEY')}'${name}'`)}
        />
      )}
    </li>
  )
}

/** Below an enrolment's fields: its states, drawn and listed, and the way to its dashboard. */
export function EnrolmentDetails({ controller, row }: RowProps) {
  const translate = useTranslate()
  const { enrolment, hasProgramWorkflowStates } = row
  const isActive = !enrolment.dateCompleted
  const states = recordedStates(enrolment).reverse()
  return (
    <>
      {states.length > 0 && (hasProgramWorkflowStates || !isActive) && <Timeline program={enrolment} />}
      {states.length > 0 && (hasProgramWorkflowStates || isActive) && (
        <ul className="program-states">
          {states.map(state => (
            <StateLine
              key={state.uuid}
              state={state}
              onRemove={isActive ? () => controller.removePatientState(enrolment, state) : undefined}
            />
          ))}
        </ul>
      )}
      <div>
        <Button icon="fa-arrow-right" role="link" onClick={() => void controller.openDashboard(enrolment)}>
          {translate('PROGRAM_DASHBOARD_LINK_KEY', { program: enrolment.display })}
        </Button>
      </div>
    </>
  )
}
