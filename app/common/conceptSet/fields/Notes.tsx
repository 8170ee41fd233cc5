import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../page/translation'
import { Icon } from '../../ui/Icon'
import { TextArea } from '../../ui/inputs'
import { Toggle } from '../../uiHelper/behaviours/Toggle'
import { isFile, type SavedNode } from '../tree/treeNode'

const LONGEST = 255

interface NotesButtonProps {
  node: SavedNode
  onBlur?: () => void
}

export const NotesButton = observer(function NotesButton({ node, onBlur }: NotesButtonProps) {
  const name = useTranslate()(node.comment ? 'OBS_NOTES_WRITTEN_KEY' : 'OBS_NOTES_KEY', { label: node.label })
  return (
    <Toggle
      className="button quiet concept-tool"
      aria-label={name}
      title={name}
      disabled={node.disabled}
      value={node.showComment}
      onChange={showComment => Object.assign(node, { showComment })}
      onBlur={onBlur}
    >
      <Icon name={node.comment ? 'fa-commenting' : 'fa-comment-o'} />
    </Toggle>
  )
})

export const Notes = observer(function Notes({ node }: { node: SavedNode }) {
  const translate = useTranslate()
  return (
    <TextArea
      id={undefined}
      aria-label={translate('OBS_NOTES_KEY', { label: node.label })}
      placeholder={isFile(node) ? undefined : translate('Notes')}
      maxLength={LONGEST}
      disabled={node.disabled}
      value={node.comment}
      onChange={comment => Object.assign(node, { comment })}
    />
  )
})
