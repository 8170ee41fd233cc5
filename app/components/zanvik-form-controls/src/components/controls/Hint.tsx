import { useState } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { Icon } from '../../../../../common/ui/Icon'
import { singlePress } from '../../../../../common/ui/singlePress'
import type { TranslatedText } from '../../contracts'
import { useSurroundings } from '../formContext'
import { texts } from '../texts'

/** What the concept means, shown on demand. */
export function Hint({ text }: { text: TranslatedText }) {
  const { translate } = useSurroundings()
  const [open, setOpen] = useState(false)
  return (
    <div className={classNames('form-builder-tooltip-wrap fr', open && 'active')}>
      <button
        type="button"
        className="fa fa-question-circle form-builder-tooltip-trigger"
        aria-label={translate(texts.hint)}
        aria-expanded={open}
        onClick={singlePress(() => setOpen(!open))}
      />
      <p className="form-builder-tooltip-description">
        <Icon name="fa-caret-down" />
        <span className="details hint">{translate(text)}</span>
      </p>
    </div>
  )
}
