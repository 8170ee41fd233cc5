import { observer } from 'mobx-react-lite'
import type { MouseEvent } from 'react'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { singlePress } from '../../ui/singlePress'
import { type ConceptSetTreeNode, isFile, isPlain, type SavedNode } from '../tree/treeNode'
import { useFormView } from './formView'

interface CopyButtonsProps {
  node: SavedNode
  parent: ConceptSetTreeNode
  isClone: boolean | undefined
  showAddMoreButton: boolean | undefined
}

/** The button goes with its copy. After a touch the focus may too: an input would bring up the keyboard. */
function focusCopyBefore({ currentTarget, detail }: MouseEvent): void {
  const before = currentTarget.closest('.concept-field, .concept-group')?.previousElementSibling
  if (detail === 0) before?.querySelector<HTMLElement>('input, select, textarea, button')?.focus()
}

/** Adds a copy of a field or group, and removes one that is not the first. */
export const CopyButtons = observer(function CopyButtons({
  node,
  parent,
  isClone,
  showAddMoreButton,
}: CopyButtonsProps) {
  const { form } = useFormView()
  const translate = useTranslate()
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
          onClick={singlePress(remove)}
        />
      )}
      {showAddMoreButton && (
        <Button
          id={node.assignAddMoreButtonID()}
          kind="quiet"
          className="concept-tool"
          icon="fa-plus"
          {...named('OBS_ADD_ANOTHER_KEY')}
          onClick={singlePress(() => form.cloneNew(node, parent))}
        >
          {isPlain(node) && !node.isFormElement() && translate('ADD_SECTION_KEY')}
        </Button>
      )}
    </>
  )
})
