import { useState } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { TextArea } from '../../../../../common/ui/inputs'
import { singlePress } from '../../../../../common/ui/singlePress'
import { useSurroundings } from '../formContext'
import { texts } from '../texts'

interface CommentProps {
  comment: string | undefined
  /** Stays open, without a button. */
  alwaysOpen: boolean
  onCommentChange: (comment: string | undefined) => void
}

/** The notes on an observation, and the button that opens them. */
export function Comment({ alwaysOpen, ...notes }: CommentProps) {
  const { translate } = useSurroundings()
  const [open, setOpen] = useState(false)
  const classes = [
    'form-builder-comment-toggle form-builder-comment-button-toggle',
    open && 'active',
    notes.comment && 'has-notes',
  ]
  return (
    <div className="form-builder-comment-wrap">
      {!alwaysOpen && (
        <button
          type="button"
          className={classNames(...classes)}
          aria-label={translate(texts.notes)}
          aria-expanded={open}
          onClick={singlePress(() => setOpen(!open))}
        >
          <i className="fa fa-file-o">
            <i className="fa fa-plus-circle" />
            <i className="fa fa-minus-circle" />
          </i>
          <i className="fa fa-file-text-o" />
        </button>
      )}
      {(open || alwaysOpen) && <Notes {...notes} />}
    </div>
  )
}

/** Keeps what is typed, blanks at the end included, while the note itself has none. */
function Notes({ comment, onCommentChange }: Omit<CommentProps, 'alwaysOpen'>) {
  const { translate } = useSurroundings()
  const [typed, setTyped] = useState('')
  const change = (text: string) => {
    setTyped(text)
    onCommentChange(text.trim() || undefined)
  }
  return (
    <div className="obs-comment-section-wrap">
      <div className="label-wrap" />
      <TextArea
        className="obs-comment-section fl"
        maxLength={255}
        placeholder={translate(texts.notes)}
        aria-label={translate(texts.notes)}
        value={typed.trim() === (comment ?? '') ? typed : comment}
        onChange={change}
      />
    </div>
  )
}
