import type { ControlProps, TranslatedText } from '../../contracts'
import { useForm } from '../formContext'

interface CaptionProps {
  text: TranslatedText
  units?: string | null
  enabled?: boolean
  /** Read aloud but not drawn. */
  unseen?: boolean
  id?: string
  htmlFor?: string
}

/** The translated name of a control, with its units. */
export function Caption({ text, units, enabled = true, unseen, id, htmlFor }: CaptionProps) {
  const { translate } = useForm()
  return (
    <label id={id} htmlFor={htmlFor} className={unseen ? 'unseen' : enabled ? undefined : 'disabled-label'}>
      {translate(text)}
      {units && ` (${units})`}
    </label>
  )
}

/** A text that stands by itself between the controls. */
export function Label({ record: { control }, enabled }: Pick<ControlProps, 'record' | 'enabled'>) {
  return control?.value && <Caption text={{ value: control.value, translationKey: control.translationKey }} enabled={enabled} />
}
