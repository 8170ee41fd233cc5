import { useRef } from 'react'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { Icon } from '../../ui/Icon'
import { InlineMarkup } from '../display/InlineMarkup'
import { ZkPopOver, ZkPopOverTarget, ZkPopOverTrigger } from './PopOver'
import './splitButton.css'

interface SplitButtonProps<T> {
  options: readonly T[]
  /** By default the first. */
  primaryOption?: T
  /** Stands behind the primary option's text. */
  icon?: string
  optionText: (option: T, kind?: 'primary') => string
  optionClick: (option: T) => void
  optionDisabled?: boolean
}

/** One button for the usual choice, and a list of the others. Inside a form each of them submits it. */
export function SplitButton<T extends { readonly shortcutKey?: string }>(props: SplitButtonProps<T>) {
  const { options, primaryOption = options[0], icon, optionText, optionClick, optionDisabled } = props
  const translate = useTranslate()
  const list = useRef<HTMLDivElement>(null)
  const secondaryOptions = options.filter(option => option !== primaryOption)
  const scrollToBottom = () => setTimeout(() => list.current?.scrollIntoView({ block: 'nearest' }))
  const button = (option: T, kind?: 'primary') => (
    <Button
      key={options.indexOf(option)}
      type="submit"
      kind={kind ? 'main' : 'quiet'}
      accessKey={option.shortcutKey && translate(option.shortcutKey)}
      disabled={optionDisabled}
      onClick={() => optionClick(option)}
    >
      <InlineMarkup text={translate(optionText(option, kind))} />
      {kind && icon && <Icon name={icon} />}
    </Button>
  )
  return (
    <div className="split-button">
      {primaryOption && button(primaryOption, 'primary')}
      {secondaryOptions.length > 0 && (
        <ZkPopOver>
          <ZkPopOverTrigger
            className="button main"
            aria-label={translate('MORE_CHOICES_KEY')}
            disabled={optionDisabled}
            onClickCapture={scrollToBottom}
          >
            <Icon name="fa-caret-down" />
          </ZkPopOverTrigger>
          <ZkPopOverTarget ref={list} className="choices-below">
            {secondaryOptions.map(option => button(option))}
          </ZkPopOverTarget>
        </ZkPopOver>
      )}
    </div>
  )
}
