import { observer } from 'mobx-react-lite'
import type { MouseEvent } from 'react'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { type ConceptSetTreeNode, copiesOf, isFile, type SavedNode } from '../tree/treeNode'
import { useFormView } from './formView'

interface CopyButtonsProps {
  node: SavedNode
  parent: ConceptSetTreeNode
  /** Every copy of a group can add the next; of the copies of a field, only the last. */
  isGroup?: boolean
}

/** The button goes with its copy. After a touch the focus may too: an input would bring up the keyboard. */
function focusCopyBefore({ currentTarget, detail }: MouseEvent): void {
  const before = currentTarget.closest('.concept-field, .concept-group')?.previousElementSibling
  if (detail === 0) before?.querySelector<HTMLElement>('input, select, textarea, button')?.focus()
}

/** Adds a copy of a field or group, and removes one that is not the first. */
export const CopyButtons = observer(function CopyButtons({ node, parent, isGroup }: CopyButtonsProps) {
  const { form } = useFormView()
  const translate = useTranslate()
  const copies = copiesOf(node, parent)
  const showAddMoreButton = node.canAddMore() && (isGroup ? copies.includes(node) : copies.at(-1) === node)
  const isClone = copies.indexOf(node) > 0
  // A picture has a button of its own, which can be taken back.
  const isRemoveValid = !(isFile(node) && node.getControlType() === 'image' && node.atLeastOneValueSet())
  const named = (key: string) => ({ 'aria-label': translate(key, { label: node.label }), disabled: node.disabled })
  const remove = (event: MouseEvent) => {
    focusCopyBefore(event)
    form.removeClonedObs(node)
  }
  return (
    <>
      {isClone && isRemoveValid && (
        <Button
          kind="quiet"
          danger
          className="concept-tool"
          icon="fa-times"
          {...named('OBS_REMOVE_KEY')}
          onClick={remove}
        />
      )}
      {showAddMoreButton && (
        <Button
          id={node.assignAddMoreButtonID()}
          kind="quiet"
          className="concept-tool"
          icon="fa-plus"
          {...named('OBS_ADD_ANOTHER_KEY')}
          onClick={() => form.cloneNew(node, parent)}
        >
          {isGroup && translate('ADD_SECTION_KEY')}
        </Button>
      )}
    </>
  )
})
