/*
 * Groups a control's saved observations by form path into items, reads each item's answers as one
 * list, and on saving matches the chosen answers to those observations again. Each item carries a
 * template for choices that have no observation yet.
 */
import type { FormObservation } from '../contracts'
import { answersIn } from '../helpers/answers'
import { groupBy } from '../helpers/groupBy'
import { noteFor, type ObsList, obsFromMetadata, savedObs } from '../helpers/Obs'
import type { Mapper } from './Mapper'

const answerOf = ({ value }: FormObservation) => answersIn(value)[0]

/** Several choices of one control: one observation for each. */
export const ObsListMapper: Mapper<ObsList> = {
  getInitialObject(place, control) {
    const template = obsFromMetadata(place, control)
    const byPath = groupBy(savedObs(place, control), ({ formFieldPath }) => formFieldPath)
    // With nothing saved, one empty instance remains, at the template's path.
    if (!byPath.size) return [{ formFieldPath: template.formFieldPath, inactive: false, obsList: [], obs: template }]
    return [...byPath].map(([formFieldPath, obsList]) => ({
      formFieldPath,
      inactive: obsList.every(({ inactive }) => inactive),
      obsList,
      obs: { ...template, formFieldPath },
    }))
  },

  getValue({ obsList }) {
    const answered = obsList.filter(answerOf)
    return {
      value: answered.length ? answered.map(answerOf) : undefined,
      comment: answered.find(({ comment }) => comment)?.comment ?? undefined,
    }
  },

  getChildren: () => [],

  getData({ formFieldPath, value: { value, comment }, active, voided }, { obsList, obs }) {
    // A copy, because the splice below removes matches and the item's own list must stay whole.
    const dropped = [...obsList]
    const inactive = !active
    // A voided instance counts as having no choices, so its saved observations all go out voided.
    const chosen = voided ? [] : answersIn(value)
    const kept = chosen.map(answer => {
      // With A and B saved and B and C chosen, B keeps its observation, C starts from the
      // template, and A stays in `dropped`.
      const position = dropped.findIndex(saved => answerOf(saved)?.uuid === answer.uuid)
      const [saved = {}] = position < 0 ? [obs] : dropped.splice(position, 1)
      return { ...saved, formFieldPath, value: answer, comment: noteFor(saved, comment), voided: false, inactive }
    })
    const unchosen = dropped
      .filter(({ uuid }) => uuid)
      .map(saved => ({ ...saved, value: undefined, comment: undefined, voided: true, inactive }))
    return [...kept, ...unchosen]
  },
}
