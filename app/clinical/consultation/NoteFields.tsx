import { observer } from 'mobx-react-lite'
import type { Note } from '../../common/domain/consultation/note'
import { TextArea } from '../../common/ui/inputs'

interface Props {
  notes: readonly Note[]
  title: string
  placeholder: string
  rows?: number
  onChange(text: string, note: Note): void
}

/** A field for each note that stands, which corrects it. */
export const NoteFields = observer(({ notes, title, placeholder, rows, onChange }: Props) =>
  notes.map((note, index) => (
    <TextArea
      key={note.uuid ?? ''}
      rows={rows}
      aria-label={index ? `${title} ${index + 1}` : title}
      placeholder={placeholder}
      value={note.value}
      onChange={text => onChange(text, note)}
    />
  )),
)
