import { classNames } from '../../../../../common/ui/classNames'
import type { TranslatedText } from '../../contracts'
import type { ControlProps } from '../controlProps'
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
    <label id={id} htmlFor={htmlFor} className={classNames(unseen && 'unseen', !enabled && 'disabled-label')}>
      {translate(text)}
      {units && ` ${units.replaceAll(' ', '\u00a0')}`}
    </label>
  )
}

/** A text that stands by itself between the controls. */
export const Label = ({ metadata: { value = '', translationKey, units }, enabled }: ControlProps) => (
  <Caption text={{ value, translationKey }} units={units} enabled={enabled} />
)
