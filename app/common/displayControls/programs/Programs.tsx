import { observer } from 'mobx-react-lite'
import { activeStateOf, type Enrolment, nameOfState, recordedStates } from '../../domain/programs/enrolment'
import { getAttributeValue } from '../../domain/programs/programAttributes'
import { Load } from '../../page/load/load'
import type { Navigation } from '../../page/routing/navigation'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import type { PatientStateRecord } from '../../records/program'
import type { ProgramService } from '../../strategies/shared/programService'
import { Table } from '../../ui/lists'
import { DateUtil } from '../../util/dates/dateUtil'
import type { Heading } from '../frame/ControlCard'
import { ControlFrame } from '../frame/ControlFrame'
import { type Fact, Facts } from './Facts'
import { Timeline } from './Timeline'

interface Services {
  readonly navigation: Pick<Navigation, 'parameters'>
  readonly programService: ProgramService
}

interface Inputs extends Heading {
  readonly patient: { readonly uuid: string }
}

/** A patient's enrolments on the dashboard; only the one that the dashboard was opened for, if any. */
class ProgramsController {
  readonly load
  /** What an answer without enrolments means. */
  readonly emptyNote: string
  readonly showProgramStateInTimeline: boolean

  constructor(
    { navigation, programService }: Services,
    readonly inputs: Inputs,
  ) {
    const enrollment = navigation.parameters.enrollment as string | undefined
    this.emptyNote = enrollment ? 'PROGRAM_ENROLMENT_GONE_KEY' : 'NO_ACTIVE_PASSIVE_PROGRAMS_MESSAGE'
    this.showProgramStateInTimeline = programService.getProgramStateConfig()
    this.load = new Load(
      () => programService.getPatientPrograms(inputs.patient.uuid, true, enrollment),
      ({ activePrograms, endedPrograms }) => activePrograms.length + endedPrograms.length === 0,
    )
  }
}

const day = DateUtil.formatDateWithoutTime

/** When it began, and when and how it has ended. */
export const datesOf = ({ dateEnrolled, dateCompleted, outcome }: Enrolment): Fact[] => [
  ['PROGRAM_MANAGEMENT_START_DATE_KEY', day(dateEnrolled)],
  ...(dateCompleted
    ? ([
        ['PROGRAM_MANAGEMENT_STOP_DATE_KEY', day(dateCompleted)],
        ['PROGRAM_MANAGEMENT_LABEL_PROGRAM_OUTCOME', outcome?.display],
      ] as const)
    : []),
]

function factsOf(enrolment: Enrolment, inTimeline: boolean): Fact[] {
  const { attributes, location } = enrolment
  const facts = [
    ...datesOf(enrolment),
    ...attributes.map(
      (one): Fact => [one.attributeType.description || String(one.attributeType.display), getAttributeValue(one)],
    ),
  ]
  if (location)
    facts.push([
      'PROGRAM_DISPLAY_CONTROL_FACILITY_OF_ENROLLMENT_KEY',
      typeof location === 'string' ? location : (location.display ?? location.name),
    ])
  // A state that has just begun has no length on the timeline yet.
  const current = inTimeline && !enrolment.dateCompleted && activeStateOf(enrolment)
  if (current) facts.push(['PROGRAM_MANAGEMENT_LABEL_PROGRAM_STATE', nameOfState(current)])
  return facts
}

function StateTable({ states }: { states: readonly PatientStateRecord[] }) {
  const translate = useTranslate()
  const column = (key: string, cell: (state: PatientStateRecord) => string | null) => ({
    key,
    head: translate(key),
    cell,
  })
  const columns = [
    column('PROGRAM_DISPLAY_CONTROL_TREATMENT_STATES_KEY', nameOfState),
    column('PROGRAM_DISPLAY_CONTROL_TREATMENT_START_DATE_KEY', ({ startDate }) => day(startDate)),
    column('PROGRAM_DISPLAY_CONTROL_TREATMENT_STOP_DATE_KEY', ({ endDate }) => day(endDate)),
  ]
  return <Table columns={columns} rows={states} rowKey={({ uuid }) => uuid} />
}

function Summary({ enrolment, inTimeline }: { enrolment: Enrolment; inTimeline: boolean }) {
  const translate = useTranslate()
  const { display, dateCompleted } = enrolment
  const states = recordedStates(enrolment)
  return (
    <div className="enrolment">
      <strong>{dateCompleted ? translate('PROGRAM_ENDED_TITLE_KEY', { program: display }) : display}</strong>
      <Facts facts={factsOf(enrolment, inTimeline)} />
      {states.length > 0 && (inTimeline ? <Timeline program={enrolment} /> : <StateTable states={states} />)}
    </div>
  )
}

export const Programs = widget(
  ProgramsController,
  observer(({ controller }: { controller: ProgramsController }) => {
    const translate = useTranslate()
    const { patient: _, ...heading } = controller.inputs
    const group = (title: string, enrolments: readonly Enrolment[]) =>
      enrolments.length > 0 && (
        <section className="group">
          <h3>{translate(title)}</h3>
          {enrolments.map(one => (
            <Summary key={one.uuid} enrolment={one} inTimeline={controller.showProgramStateInTimeline} />
          ))}
        </section>
      )
    return (
      <ControlFrame
        {...heading}
        load={controller.load}
        empty={controller.emptyNote}
        needsServer="PROGRAMS_NEED_SERVER_KEY"
        failed="PROGRAMS_NOT_LOADED_KEY"
      >
        {({ activePrograms, endedPrograms }) => (
          <>
            {group('PROGRAM_MANAGEMENT_ACTIVE_TREATMENT_KEY', activePrograms)}
            {group('PROGRAM_MANAGEMENT_INACTIVE_TREATMENT_KEY', endedPrograms)}
          </>
        )}
      </ControlFrame>
    )
  }),
)
