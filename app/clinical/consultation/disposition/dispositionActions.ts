import type { VisitSummary } from '../../../common/uiHelper/display/visitSummary'
import { type ConceptName, englishName } from '../../../common/util/conceptNames'
import { recordNames } from '../../../common/util/constants/constants'

export interface DispositionAction {
  readonly name: string
  /** Where the server tells the name in another language. */
  readonly englishName?: string
  /** Empty for an answer that the server cannot act on. */
  readonly code: string
}

interface Answer {
  readonly name: { readonly name: string }
  readonly names?: readonly ConceptName[]
  /** Each reads "SOURCE: CODE", with " (NAME)" behind it where the code has a name. */
  readonly mappings?: readonly { readonly display: string }[]
}

export class DispostionActionMapper {
  map(answers: readonly Answer[]): DispositionAction[] {
    return answers.map(({ name, names, mappings = [] }) => {
      const pairs = mappings.map(({ display }) => display.split(':'))
      const code = pairs.findLast(([source]) => source === recordNames.emrapiConceptMappingSource)?.[1]
      return { name: name.name, englishName: englishName(names), code: code?.split(' (')[0]?.trim() ?? '' }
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
  const isNamed = ({ name, englishName }: DispositionAction, step: string) => [name, englishName].includes(step)
  const steps = Object.values(STEPS_OF_A_STAY).flat()
  const next = STEPS_OF_A_STAY[stayIn(visit)].map(step => all.find(action => isNamed(action, step)))
  return [
    ...all.filter(action => !steps.some(step => isNamed(action, step))),
    ...next.map(action => action ?? { name: '', code: '' }),
  ]
}
