import type { VisitSummary } from '../../../common/uiHelper/display/visitSummary'
import { recordNames } from '../../../common/util/constants/constants'

export interface DispositionAction {
  readonly name: string
  /** Empty for an answer that the server cannot act on. */
  readonly code: string
}

interface Answer {
  readonly name: { readonly name: string }
  readonly mappings?: readonly { readonly display: string }[]
}

export class DispostionActionMapper {
  map(answers: readonly Answer[]): DispositionAction[] {
    return answers.map(({ name, mappings = [] }) => {
      const pairs = mappings.map(({ display }) => display.split(':'))
      const code = pairs.findLast(([source]) => source === recordNames.emrapiConceptMappingSource)?.[1]
      return { name: name.name, code: code?.trim() ?? '' }
    })
  }
}

const STEPS_OF_A_STAY = {
  discharged: ['Undo Discharge'],
  admitted: ['Transfer Patient', 'Discharge Patient'],
  outside: ['Admit Patient'],
}

function stayIn(visit: VisitSummary | undefined): keyof typeof STEPS_OF_A_STAY {
  if (!visit || visit.stopDateTime) return 'outside'
  if (visit.isDischarged()) return 'discharged'
  return visit.isAdmitted() ? 'admitted' : 'outside'
}

/** The implementation's own actions, then the steps of a stay that can come next. */
export function offeredIn(visit: VisitSummary | undefined, all: readonly DispositionAction[]): DispositionAction[] {
  const steps = Object.values(STEPS_OF_A_STAY).flat()
  const next = STEPS_OF_A_STAY[stayIn(visit)].map(step => all.find(({ name }) => name === step))
  return [...all.filter(({ name }) => !steps.includes(name)), ...next.map(action => action ?? { name: '', code: '' })]
}
