import { toElements } from '../../page/markup/markupElements'
import { useTranslate } from '../../page/translation'
import { Icon } from '../../ui/Icon'
import { ZkPopOver, ZkPopOverTarget, ZkPopOverTrigger } from '../../uiHelper/behaviours/PopOver'

/** What the dictionary says of a concept. It may be markup, of which nothing runs. */
export function DescriptionText({ text }: { text: string }) {
  if (!/[<&]/.test(text)) return text
  // A description must not dress the page around it.
  return toElements(text, ({ name }, plain) => (name === 'style' ? <span hidden /> : plain()))
}

/** A sign beside a label that shows the description. */
export function Description({ label, text }: { label: string; text: string | null | undefined }) {
  const translate = useTranslate()
  if (!text) return null
  return (
    <ZkPopOver autoclose>
      <ZkPopOverTrigger className="concept-help" aria-label={translate('OBS_DESCRIPTION_KEY', { label })}>
        <Icon name="fa-question-circle" />
      </ZkPopOverTrigger>
      <ZkPopOverTarget className="concept-description" role="note">
        <DescriptionText text={text} />
      </ZkPopOverTarget>
    </ZkPopOver>
  )
}
