/*
 * Builds the fixed list of programs, with their states and outcomes, and the attribute types that
 * an enrolment may carry. Identifiers are derived from a kind and a name, so the rest of the
 * sandbox can look things up here by either. It all runs once, when the module loads.
 */
import { attributeFormats } from '../../../../app/common/domain/registration/attributeFormatter'
import { conceptNamed } from '../dictionary'
import { uuidOf } from '../seed'

/** A name in brackets is retired. */
function offered(kind: string, written: string) {
  // "(Category III)" becomes "Category III", which differs from what was written and so counts as
  // retired; "Cured" stays the same and is offered.
  const name = written.replace(/^\((.*)\)$/, '$1')
  return { uuid: uuidOf(kind, name), name, display: name, retired: name !== written }
}

function program(written: string, states: readonly string[], outcomes: readonly string[]) {
  const identity = offered('program', written)
  // The program's name is part of the kind, so that a state is identified within its own program.
  const workflowStates = states
    .map(state => offered(`state of ${identity.name}`, state))
    .map(({ uuid, display, retired }) => ({ uuid, retired, concept: { display } }))
  const workflow = { uuid: uuidOf('workflow', identity.name), retired: false, states: workflowStates }
  return {
    ...identity,
    allWorkflows: states.length > 0 ? [workflow] : [],
    outcomesConcept: { setMembers: outcomes.map(outcome => offered('outcome', outcome)) },
  }
}

export const programs = [
  program(
    'Tuberculosis',
    [
      'Awaiting Sputum Result',
      'Intensive Phase',
      'Continuation Phase',
      'Interrupted',
      'Second-Line Drugs',
      'Follow-Up',
      '(Category III)',
    ],
    ['Cured', 'Treatment Completed', 'Treatment Failed', 'Lost to Follow-Up', 'Died', '(Defaulted)'],
  ),
  program(
    'Safe Motherhood',
    ['Antenatal Care', 'Postnatal Care'],
    ['Mother and Child Well', 'Referred', 'Lost to Follow-Up'],
  ),
  program('Nutrition Support', [], ['Recovered', 'Referred', 'Lost to Follow-Up']),
]

export type Program = (typeof programs)[number]

/**
 * `more` is spread last, so that it can replace the empty `datatypeConfig` and `concept`.
 */
const attributeType = (name: string, description: string, datatypeClassname: string, more: object = {}) => ({
  uuid: uuidOf('program attribute type', name),
  name,
  display: name,
  description,
  datatypeClassname,
  datatypeConfig: null,
  concept: null,
  ...more,
})

/**
 * Enrolments check the value of a coded attribute against this same list.
 */
export const referrers = ['Health Volunteer', 'Health Post', 'Came by Herself or Himself'].map(conceptNamed)

/**
 * The order matters: the sample enrolments pair their values with these types by position.
 */
export const programAttributeTypes = [
  attributeType('registerNumber', 'Register number', attributeFormats.patternedText, {
    datatypeConfig: '[0-9]{4}/[0-9]+',
  }),
  attributeType('caseWorker', 'Case worker', attributeFormats.freeText),
  attributeType('firstSeen', 'First seen', attributeFormats.programDate),
  attributeType('referredBy', 'Referred by', attributeFormats.conceptUuid, { concept: { answers: referrers } }),
  attributeType('supporter', 'Treatment supporter', attributeFormats.freeText),
]
