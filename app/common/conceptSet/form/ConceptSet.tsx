import { observer } from 'mobx-react-lite'
import { startTransition, useEffect, useMemo, useState } from 'react'
import { Loaded, NotShown } from '../../page/load/Loaded'
import type { PageEvents } from '../../page/pageEvents'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Concept } from '../fields/Concept'
import { type FormView, FormViewContext, LaterContext } from '../fields/formView'
import { type ConceptSetTreeNode, drawnMembersOf, isPlain, type SavedNode } from '../tree/treeNode'
import '../fields/fields.css'

interface ConceptSetProps extends FormView {
  showTitle?: boolean
}

/** The fields that an upright tablet shows at once. */
const SCREENFUL = 24

const inDrawingOrder = (node: ConceptSetTreeNode): ConceptSetTreeNode[] =>
  isPlain(node) && !node.isFormElement() ? drawnMembersOf(node).flatMap(each => [each, ...inDrawingOrder(each)]) : []

/** The beginning of a long form can be read and filled in while the rest is drawn. */
function useLater(root: SavedNode) {
  const [later, setLater] = useState(() => {
    const rest = inDrawingOrder(root).slice(SCREENFUL)
    return rest.length ? new Set(rest) : null
  })
  useEffect(() => {
    const frame = requestAnimationFrame(() => startTransition(() => setLater(null)))
    return () => cancelAnimationFrame(frame)
  }, [])
  return later
}

const Tree = observer(function Tree({
  root,
  showTitle = true,
  form,
  collapseInnerSections,
}: ConceptSetProps & { root: SavedNode }) {
  const view = useMemo(() => ({ form, collapseInnerSections }), [form, collapseInnerSections])
  const later = useLater(root)
  const hideAbnormalButton = Boolean(form.settings.hideAbnormalButton)
  return (
    <FormViewContext value={view}>
      {/* What was refused must be there to take the focus. */}
      <LaterContext value={form.refusals ? null : later}>
        <div className="concept-set">
          <Concept observation={root} parent={root} showTitle={showTitle} hideAbnormalButton={hideAbnormalButton} />
        </div>
      </LaterContext>
    </FormViewContext>
  )
})

/** Draws a form that its host has started. */
export const ConceptSet = observer(function ConceptSet(props: ConceptSetProps) {
  const { form } = props
  const { tree, inputs } = form
  const { pageEvents } = useServices<{ readonly pageEvents: PageEvents }>()
  useEffect(() => {
    const showOwn = (name: string) => name === form.inputs.conceptSetName && void form.showPrevious()
    return pageEvents.on('event:showPrevious', showOwn)
  }, [form, pageEvents])
  const translate = useTranslate()
  if (tree.state === 'empty')
    return (
      <NotShown state="empty" empty={translate('{{concept}} concept not found.', { concept: inputs.conceptSetName })} />
    )
  return (
    <Loaded load={tree} failed="OBS_FORM_NOT_OPENED_KEY">
      {root => root && <Tree key={root.uniqueId} root={root} {...props} />}
    </Loaded>
  )
})
