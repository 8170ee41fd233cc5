/*
 * Shows when a patient was admitted and discharged, and the bed assigned for that visit. The table
 * depends on the controller's `state`, which comes from the visit summary, while the bed is loaded
 * separately and its row appears once there is a value. `start` ties the two together: it asks for
 * the bed only when the patient is known and there is a stay to show.
 */
import { when } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { Titled } from '../../i18n/titleTranslate'
import { NotShown } from '../../page/load/Loaded'
import { Load } from '../../page/load/load'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import type { VisitSummaryRecord } from '../../uiHelper/display/visitSummary'
import { DateUtil } from '../../util/dates/dateUtil'
import { ControlCard } from '../frame/ControlCard'
import { Line } from '../frame/Line'
import type { Uses } from '../frame/services'
import { useTitle } from '../frame/titles'

interface Inputs {
  readonly params?: Titled & { readonly showDetailsButton?: boolean }
  readonly patientUuid?: string
  readonly visitSummary?: VisitSummaryRecord | null
}

class AdmissionController {
  readonly bed = new Load(() =>
    this.services.bedService.getAssignedBedForPatient(this.inputs.patientUuid ?? '', this.inputs.visitSummary?.uuid),
  )

  constructor(
    private readonly services: Uses<'bedService' | 'offlineService' | 'spinner'>,
    readonly inputs: Inputs,
  ) {}

  /** Patient and visit may come later than the control, and in any order. */
  start() {
    // `when` runs its effect once, the first time that the condition holds, so a later change of
    // patient asks for no other bed. The returned function cancels the wait.
    return when(
      () => Boolean(this.inputs.patientUuid) && this.state === 'shown',
      () => void this.services.spinner.unseen(this.bed.run()),
    )
  }

  /** The visits that a device keeps say nothing of admissions. */
  get state() {
    // A visit summary that has not come yet is treated like one without details, so the state can
    // still turn to `shown` later.
    const { admissionDetails, dischargeDetails } = this.inputs.visitSummary ?? {}
    // Either of the two is enough, so a discharge alone also shows the table.
    if (admissionDetails || dischargeDetails) return 'shown'
    return this.services.offlineService.isOfflineApp() ? 'notOnDevice' : 'empty'
  }
}

interface StayProps {
  label: string
  details: VisitSummaryRecord['admissionDetails']
  offersDetails?: boolean
}

/**
 * Without `details` the line keeps its label but has no signature and offers no details. That
 * happens to the admission line when only the discharge is recorded.
 */
const Stay = ({ label, details, offersDetails }: StayProps) => (
  <Line
    cells={2}
    note={details?.notes}
    signature={details && `${details.provider ?? ''} ${DateUtil.formatTime(details.date) ?? ''}`}
    offersDetails={details && offersDetails}
  >
    <td>{useTranslate()(label)}</td>
    <td className="r num">{DateUtil.formatDateWithoutTime(details?.date)}</td>
  </Line>
)

/** Admission and discharge of one visit, with the patient's bed. */
export const AdmissionDetails = widget(
  AdmissionController,
  observer(({ controller: { inputs, state, bed } }: { controller: AdmissionController }) => {
    const { admissionDetails, dischargeDetails } = inputs.visitSummary ?? {}
    const offersDetails = inputs.params?.showDetailsButton
    return (
      <ControlCard title={useTitle(inputs.params)}>
        {state === 'shown' ? (
          <table className="lines">
            {bed.value && (
              <Line cells={2}>
                <th scope="row">{bed.value.wardName}</th>
                <td className="r num">{bed.value.bedNumber}</td>
              </Line>
            )}
            <Stay label="Admission Date" details={admissionDetails} offersDetails={offersDetails} />
            {dischargeDetails && (
              <Stay label="Discharge Date" details={dischargeDetails} offersDetails={offersDetails} />
            )}
          </table>
        ) : (
          <NotShown state={state} empty="NO_ADMISSION_DETAILS_MESSAGE" />
        )}
      </ControlCard>
    )
  }),
)
