/*
 * Lists the first few entries of a patient's visit history with their dates and type. The
 * controller loads the whole history, and the table cuts it to the permitted number and says below
 * how many there are when some are left out. On the screen a visit's dates are a button that leads
 * to its page, on paper they are plain text.
 */
import { observer } from 'mobx-react-lite'
import { useContext } from 'react'
import type { VisitHistoryEntry as Visit, VisitHistory } from '../../domain/visits/visitHistory'
import { Load } from '../../page/load/load'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { DateUtil } from '../../util/dates/dateUtil'
import type { Heading } from '../frame/ControlCard'
import { CloseDialogContext } from '../frame/ControlDialog'
import { ControlFrame } from '../frame/ControlFrame'
import { Line } from '../frame/Line'
import { Sign } from '../frame/marks'
import { usePrinting } from '../frame/printing'
import type { Uses } from '../frame/services'

interface Services extends Uses<'navigation'> {
  readonly patientVisitHistoryService: {
    getVisitHistory(patientUuid: string): Promise<VisitHistory>
  }
}

interface Inputs extends Heading {
  readonly patientUuid: string
  readonly params?: { readonly maximumNoOfVisits?: number; readonly title?: string }
}

class VisitsController {
  readonly visits = new Load(
    async () => (await this.services.patientVisitHistoryService.getVisitHistory(this.inputs.patientUuid)).visits,
  )

  constructor(
    private readonly services: Services,
    readonly inputs: Inputs,
  ) {}

  openVisit({ uuid }: Visit): Promise<void> {
    return this.services.navigation.go('patient.dashboard.visit', { visitUuid: uuid })
  }
}

function VisitLine({ visit, controller }: { visit: Visit; controller: VisitsController }) {
  const translate = useTranslate()
  const closeDialog = useContext(CloseDialogContext)
  // A visit that is still active has no end to show, so it gives its start alone; others read as
  // start and stop joined by a dash.
  const dates = (visit.isActive() ? [visit.startDatetime] : [visit.startDatetime, visit.stopDatetime])
    .map(date => DateUtil.formatDateWithoutTime(date))
    .join(' - ')
  // The list may stand in a dialog, which is closed before the page changes. Elsewhere there is no
  // function to call.
  const open = () => {
    closeDialog?.()
    void controller.openVisit(visit)
  }
  return (
    <Line cells={2}>
      <td className="num">
        {usePrinting() ? (
          dates
        ) : (
          <button type="button" className="link" onClick={open}>
            {dates}
          </button>
        )}{' '}
        {visit.isActive() && <Sign label={translate('CURRENT_VISIT_KEY')}>★</Sign>}
      </td>
      <td className="r soft">{visit.getVisitType()}</td>
    </Line>
  )
}

/** A patient's latest visits, each leading to its page. */
export const VisitsTable = widget(
  VisitsController,
  observer(({ controller }: { controller: VisitsController }) => {
    const translate = useTranslate()
    // The title from the inputs comes first, then the one in the settings, then the translated
    // default.
    const { params, title = params?.title ?? translate('VISITS_KEY'), details, patientUuid } = controller.inputs
    // Only a missing number becomes 4; a 0 stays 0. With 7 visits and no setting, the first 4 are
    // listed and the sentence below gives 4 and 7; with exactly 4 it is left out. The cut keeps
    // the order in which the history arrives.
    const latest = params?.maximumNoOfVisits ?? 4
    return (
      <ControlFrame
        title={title}
        details={details}
        load={controller.visits}
        empty="NO_VISITS_KEY"
        fromServer={patientUuid}
      >
        {visits => (
          <>
            <table className="lines">
              {visits.slice(0, latest).map(visit => (
                <VisitLine key={visit.uuid} visit={visit} controller={controller} />
              ))}
            </table>
            {visits.length > latest && (
              <p className="sentence soft">{translate('LATEST_VISITS_KEY', { latest, count: visits.length })}</p>
            )}
          </>
        )}
      </ControlFrame>
    )
  }),
)
