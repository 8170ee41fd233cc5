/** For tests: fills in the fields of a visit page. */

import { ConceptSetForm } from '../../common/conceptSet/form/conceptSetForm'
import { nodesBelow } from '../../common/conceptSet/tree/treeNode'
import type { ControlRecord } from '../../components/zanvik-form-controls/src/helpers/ControlRecord'
import type { VisitSheet } from './visitSheet'

const controlsIn = (record?: ControlRecord): ControlRecord[] =>
  [...(record?.children ?? [])].flatMap(each => [each, ...controlsIn(each)])

/** Into the first field of that concept, whether it stands in a concept set or in a data-defined form. */
export function enterInto(sheet: VisitSheet | undefined, name: string, value: unknown): void {
  for (const { form } of sheet?.sections ?? []) {
    if (form instanceof ConceptSetForm) {
      const nodes = form.rootObservation ? nodesBelow(form.rootObservation) : []
      const node = nodes.find(({ concept }) => concept.name === name)
      if (node) return void Object.assign(node, { value })
      continue
    }
    const state = form.component?.getState()
    const field = controlsIn(state?.data).find(({ control }) => control?.concept?.name === name)
    if (!field) continue
    state?.form.onValueChanged(field.key, { value })
    return
  }
}
