/*
 * Lists the dispositions decided for a patient, each with its date, signature and note. The
 * controller settles on construction what to ask for: the named visit, or else the patient's
 * latest visits. If neither is given there is nothing to load, and the control draws its title
 * alone. Otherwise `ControlFrame` handles the loading and passes the decisions on to the table.
 */
import { observer } from 'mobx-react-lite'
import type { Titled } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import { widget } from '../../page/screen'
import type { DispositionRecord } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { ControlCard } from '../frame/ControlCard'
import { ControlFrame } from '../frame/ControlFrame'
import { Line } from '../frame/Line'
import { Signature, type Signed } from '../frame/Signature'
import type { Uses } from '../frame/services'
import { useTitle } from '../frame/titles'

interface Inputs {
  readonly id?: string
  readonly params?: Titled & { readonly numberOfVisits?: number; readonly showDetailsButton?: boolean }
  readonly patientUuid?: string
  readonly visitUuid?: string | readonly string[]
}

interface Decision extends DispositionRecord, Signed {
  readonly conceptName?: string
  readonly dispositionDateTime?: DateValue
}

class DispositionController {
  /** None when neither a visit nor a number of visits is named. */
  readonly dispositions: Load<readonly Decision[]> | undefined

  constructor(
    { dispositionService }: Uses<'dispositionService'>,
    readonly inputs: Inputs,
  ) {
    const { visitUuid, patientUuid = '', params } = inputs
    // A visit takes precedence over the patient. The request is sent when the load runs, not here.
    const ask = () =>
      visitUuid
        ? dispositionService.getDispositionByVisit(visitUuid)
        : dispositionService.getDispositionByPatient(patientUuid, params?.numberOfVisits)
    // A `numberOfVisits` of 0 counts as none, so no load is created. An answer without data
    // becomes an empty list.
    if (visitUuid || (patientUuid && params?.numberOfVisits))
      this.dispositions = new Load(async () => ((await ask()).data || []) as readonly Decision[])
  }
}

function DecisionLine({ decision, offersDetails }: { decision: Decision; offersDetails?: boolean }) {
  // Takes the first observation that isn't voided: of a voided one and a valid one, the second
  // gives the note. Further valid ones are not shown.
  const [note] = (decision.additionalObs ?? []).filter(({ voided }) => !voided)
  const signature = <Signature of={decision} date={decision.dispositionDateTime} />
  return (
    <Line cells={2} note={String(note?.value ?? '')} signature={signature} offersDetails={offersDetails}>
      <th scope="row">{decision.conceptName}</th>
      <td className="r num soft">{DateUtil.formatDateWithoutTime(decision.dispositionDateTime)}</td>
    </Line>
  )
}

/** Where the patient was to go after the consultations of a visit, or of the latest visits. */
export const Disposition = widget(
  DispositionController,
  observer(({ controller: { dispositions, inputs } }: { controller: DispositionController }) => {
    // Called before the early return, because React needs the same hooks in the same order on
    // every render.
    const title = useTitle(inputs.params)
    if (!dispositions) return <ControlCard title={title}>{null}</ControlCard>
    // `latestVisits` is passed only when no visit is named, as the number plays no part otherwise.
    // A decision without `existingObs` uses its place in the list as its key.
    return (
      <ControlFrame
        id={inputs.id}
        title={title}
        load={dispositions}
        fromServer={inputs.patientUuid}
        empty="NO_DISPOSTIONS_AVAILABLE_MESSAGE_KEY"
        latestVisits={inputs.visitUuid ? undefined : inputs.params?.numberOfVisits}
        printsOnlyData
      >
        {decisions => (
          <table className="lines">
            {decisions.map((decision, place) => (
              <DecisionLine
                key={String(decision.existingObs ?? place)}
                decision={decision}
                offersDetails={inputs.params?.showDetailsButton}
              />
            ))}
          </table>
        )}
      </ControlFrame>
    )
  }),
)
