import { type MouseEvent, type ReactNode, useState } from 'react'
import { Icon } from '../../../../../common/ui/Icon'
import { singlePress } from '../../../../../common/ui/singlePress'
import { Comment } from '../../components/controls/Comment'
import type { DesignerProps } from '../contracts'

export const TrashButton = ({ onClick }: { onClick: (event: MouseEvent) => void }) => (
  <button type="button" className="remove-control-button" aria-label="Delete" onClick={onClick}>
    <Icon name="fa-trash" />
  </button>
)

/** Its click goes on to the control around it, unless the builder's `clearSelectedControl` stops it. */
export function DeleteButton({ showDeleteButton, deleteControl, clearSelectedControl }: DesignerProps) {
  const remove = (event: MouseEvent) => {
    singlePress(deleteControl)(event)
    clearSelectedControl(event)
  }
  return showDeleteButton ? <TrashButton onClick={remove} /> : null
}

interface ClickableProps {
  className: string
  onClick: (event: MouseEvent) => void
  children: ReactNode
}

/** An area that a click anywhere selects. It holds buttons and inputs, and so cannot be a button itself. */
export const Clickable = (props: ClickableProps) => <div {...props} />

/** Stands for a control until a concept is bound to it. */
export const Unbound = ({ text, ...props }: DesignerProps & { text: string }) => (
  <Clickable className="control-wrapper-content unbound" onClick={event => props.onSelect(event, props.metadata)}>
    <DeleteButton {...props} />
    {text}
  </Clickable>
)

/** Shows that a control can be repeated; its buttons do nothing. */
export const AddMoreDesigner = () => (
  <div className="form-builder-clone">
    <button type="button" className="form-builder-add-more button" aria-label="Add">
      <Icon name="fa-plus" />
    </button>
    <button type="button" className="form-builder-remove button" aria-label="Remove">
      <Icon name="fa-remove" />
    </button>
  </div>
)

/** Shows that a control takes notes; what is typed there is written nowhere. */
export function CommentDesigner() {
  const [comment, setComment] = useState<string>()
  return <Comment comment={comment} alwaysOpen={false} onCommentChange={setComment} />
}
