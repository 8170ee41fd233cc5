/*
 * Turns the enrolments that the server sends into the two lists that screens show, running and
 * ended. Grouping drops retired records, prepares the others (dates parsed, missing lists made
 * empty, retired choices taken out) and then sorts them. Choosing the attributes to display takes
 * and returns server records, so its result can be passed on to the grouping. The records given
 * are copied, not changed.
 */
import type {
  PatientProgramRecord,
  ProgramConfig,
  ProgramDisplayConfig,
  ProgramOutcome,
  ProgramRecord,
  Retirable,
  Workflow,
} from '../../records/program'
import { DateUtil } from '../../util/dates/dateUtil'
import { instantOf } from '../../util/dates/instantOf'
import type { AttributeTypeRecord } from '../registration/attributeTypeMapper'
import type { Enrolment } from './enrolment'
import { liveAttribute } from './programAttributes'

/**
 * An enrolment is in one list or the other, by whether it has a `dateCompleted`.
 */
export interface PatientPrograms {
  readonly activePrograms: readonly Enrolment[]
  readonly endedPrograms: readonly Enrolment[]
}

/**
 * A missing list gives an empty one, and an entry without a `retired` flag is kept.
 */
const notRetired = <T extends Retirable>(entries: readonly T[] | null | undefined): T[] =>
  entries?.filter(({ retired }) => !retired) ?? []

const filterRetiredWorkflowsAndStates = (workflows: readonly Workflow[] | null | undefined): Workflow[] =>
  notRetired(workflows).map(workflow => ({ ...workflow, states: notRetired(workflow.states) }))

const filterRetiredOutcomes = (setMembers: readonly ProgramOutcome[] | null | undefined) => notRetired(setMembers)

/** With only the states and outcomes that may still be chosen. */
const asOffered = ({ outcomesConcept, ...program }: ProgramRecord): ProgramRecord => ({
  ...program,
  allWorkflows: filterRetiredWorkflowsAndStates(program.allWorkflows),
  outcomesConcept: outcomesConcept && {
    ...outcomesConcept,
    setMembers: filterRetiredOutcomes(outcomesConcept.setMembers),
  },
})

/**
 * `required` is looked up by the `display` of the attribute's type, and stays undefined where the
 * configuration doesn't name it. `filterProgramAttributes` sets that `display` to the type's name.
 */
const prepare = (record: PatientProgramRecord, config: ProgramConfig): Enrolment => ({
  ...record,
  program: asOffered(record.program),
  dateEnrolled: DateUtil.parseServerDateToDate(record.dateEnrolled),
  dateCompleted: DateUtil.parseServerDateToDate(record.dateCompleted),
  states: record.states ?? [],
  attributes: (record.attributes ?? []).map(attribute => ({
    ...attribute,
    name: attribute.attributeType.description || attribute.name,
    required: config[attribute.attributeType.display ?? '']?.required,
  })),
})

/** Among equal dates the one that the server has listed later comes first. */
const newestFirst = (enrolments: Enrolment[], date: 'dateEnrolled' | 'dateCompleted') =>
  enrolments.sort((one, other) => instantOf(one[date]) - instantOf(other[date])).reverse()

export const programHelper = {
  filterRetiredPrograms: notRetired<ProgramRecord>,
  filterRetiredOutcomes,
  filterRetiredWorkflowsAndStates,
  asOffered,

  /** Gives each enrolment one attribute for every type that the dashboard shows, in the server's order of types. */
  filterProgramAttributes(
    patientPrograms: readonly PatientProgramRecord[],
    types: readonly AttributeTypeRecord[],
    { programAttributes }: ProgramDisplayConfig,
  ): PatientProgramRecord[] {
    // Without a configured list every type is shown; an empty list shows none.
    const selected = types.filter(({ name }) => programAttributes?.includes(name) ?? true)
    // The empty `value` comes before the spread, so a saved one replaces it. A type with nothing
    // saved still gets an entry, without a uuid.
    return patientPrograms.map(record => ({
      ...record,
      attributes: selected.map(type => ({
        value: '',
        ...liveAttribute(record.attributes ?? [], type),
        attributeType: { ...type, display: type.name },
      })),
    }))
  },

  // Only the presence of `dateCompleted` counts, so a completion date in the future also means
  // ended.
  groupPrograms(patientPrograms: readonly PatientProgramRecord[], config: ProgramConfig): PatientPrograms {
    const enrolments = notRetired(patientPrograms).map(record => prepare(record, config))
    return {
      activePrograms: newestFirst(
        enrolments.filter(({ dateCompleted }) => !dateCompleted),
        'dateEnrolled',
      ),
      endedPrograms: newestFirst(
        enrolments.filter(({ dateCompleted }) => dateCompleted),
        'dateCompleted',
      ),
    }
  },
}
