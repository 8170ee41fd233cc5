/*
 * Shows saved observations in the groups that the controller makes of the loaded records. Each
 * group is either a fold under its date or, where the settings switch dates off, a plain block.
 * The frame around them takes care of the title, the details and the sentence for an empty result,
 * which names the concepts asked for.
 */
import { observer } from 'mobx-react-lite'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { ControlFrame } from '../frame/ControlFrame'
import { Fold } from '../frame/Fold'
import { useTitle } from '../frame/titles'
import { nameOf, type ShownEntry } from './formHierarchy'
import { ObservationController } from './observationController'
import { ShowObservations } from './ShowObservation'

/** "Findings" alone would say "none" for all that was recorded of other kinds. */
function withKinds(title: string, names: readonly string[] = []): string {
  // Names already in the title are dropped, in any case of letters, and three at most are written.
  // "Vitals" with Vitals, Pulse, Weight, Height and BMI gives "Vitals (Pulse, Weight, Height …)".
  const kinds = names.filter(name => !title.toLowerCase().includes(name.toLowerCase()))
  return kinds.length ? `${title} (${kinds.slice(0, 3).join(', ')}${kinds.length > 3 ? ' …' : ''})` : title
}

/** Groups that hold one concept each often have the same date, so they are named too. */
const headOf = (date: DateValue, named: readonly ShownEntry[]) =>
  [DateUtil.formatDateWithTime(date), ...named.map(nameOf)].join(' · ')

/** A patient's saved observations, in dated groups. */
export const ZanvikObservation = widget(
  ObservationController,
  observer(({ controller }: { controller: ObservationController }) => {
    const { inputs, config, concepts, latestVisits } = controller
    const translate = useTranslate()
    const title = useTitle(inputs.sectionTitle)
    const displayControl = withKinds(title || translate('OBSERVATIONS_TITLE_KEY'), config.conceptNames)
    // A message from the inputs replaces the built sentence altogether. The longer title is used
    // in that sentence alone; the frame keeps the short one.
    const empty = inputs.message ?? translate('DISPLAY_CONTROL_ERROR_MESSAGE_KEY', { displayControl })
    return (
      <ControlFrame
        title={title}
        details={inputs.details}
        load={controller.records}
        concepts={concepts}
        empty={empty}
        latestVisits={inputs.enrollment ? 'enrolment' : latestVisits}
        notOnDevice="OBSERVATIONS_NEED_ONLINE_CLIENT_KEY"
        printsOnlyData
      >
        {records =>
          controller.groupsOf(records).map(({ key, date, value }, place) => {
            // The same content goes into both forms of a group below, so the settings for dates do
            // not touch the rows.
            const entries = (
              <ShowObservations
                key={key}
                entries={value}
                patient={inputs.patient}
                accessImpression={inputs.accessImpression}
                showDetailsButton={config.showDetailsButton}
              />
            )
            // Dates are left out for an explicit false; a missing setting keeps them. The first
            // group starts open, and which one that is follows from the order the controller
            // gives.
            return config.showGroupDateTime === false ? (
              <div key={key} className="group finding-group">
                {entries}
              </div>
            ) : (
              <Fold key={key} head={headOf(date, config.persistOrderOfConcepts ? value : [])} startsOpen={place === 0}>
                {entries}
              </Fold>
            )
          })
        }
      </ControlFrame>
    )
  }),
)
