/*
 * Draws the messages that the messaging service holds: successes and cautions in a status region,
 * errors in an alert region with buttons to copy and dismiss them. The controller hands on the
 * service's own observable lists, so a change made anywhere through the service redraws the
 * observers here. The measured heights go out as CSS properties on the root element, for other
 * parts of the page to use.
 */
import { observer } from 'mobx-react-lite'
import { copyText } from '../browser/clipboard'
import { type Message, type MessageLevel, type MessagingService, messageKey } from './messages'
import './messagesArea.css'
import { widget } from '../screen'
import { useTranslate } from '../translation'

class MessageController {
  constructor(private readonly services: { readonly messagingService: MessagingService }) {}

  get messages() {
    return this.services.messagingService.messages
  }

  getMessageText(level: MessageLevel): string {
    return this.messages[level].map(message => message.value).join('')
  }

  hideMessage(level: MessageLevel): void {
    // Empties the whole level, not a single message.
    this.services.messagingService.hideMessages(level)
  }

  isErrorMessagePresent(): boolean {
    return this.messages.error.length > 0
  }

  isInfoMessagePresent(): boolean {
    return this.messages.info.length > 0
  }

  isCautionPresent(): boolean {
    return this.messages.caution.length > 0
  }
}

/**
 * An observer of its own, because it is here that the items of the list are read. The raw text can
 * serve as the key, since the service drops an equal text before it adds one. A value such as
 * "{{'SAVED' | translate}}" is cut down to SAVED and then translated.
 */
const Lines = observer(({ messages }: { messages: readonly Message[] }) => {
  const translate = useTranslate()
  return (
    <ul>
      {messages.map(({ value, isServerError }) => (
        <li key={value} className={isServerError ? 'server-error' : undefined}>
          {translate(messageKey(value))}
        </li>
      ))}
    </ul>
  )
})

/** What stands below messages must know their height. */
const tellHeight = (name: string) => (messages: HTMLElement | null) => {
  if (!messages) return
  // The observer also reports once when it starts, so the property is set before any change of
  // size. A height of 48 becomes "48px".
  const observer = new ResizeObserver(() =>
    document.documentElement.style.setProperty(name, `${messages.offsetHeight}px`),
  )
  observer.observe(messages)
  // React runs this when the element goes; without it the observer would keep watching a detached
  // element.
  return () => observer.disconnect()
}
/** For the bar of a screen, which stays in sight below the errors. */
const tellErrorsHeight = tellHeight('--messages-height')
/** For the notice of a form, which may come at the same time. */
const tellPassingHeight = tellHeight('--passing-height')

/** Shown at the top of every page. */
export const MessagesArea = widget(
  MessageController,
  observer(({ controller }: { controller: MessageController }) => {
    const translate = useTranslate()
    // Copies what the person reads, not the keys: each error is translated as in the list and gets
    // a line of its own.
    const copyErrors = () =>
      copyText(controller.messages.error.map(({ value }) => translate(messageKey(value))).join('\n'))
    // Both regions stay in place while empty, as screen readers announce what is put into a live
    // region that they already know. The two ref functions are made once, outside: new ones at
    // each drawing would make React end and restart the observers every time.
    return (
      <div className="messages" ref={tellErrorsHeight}>
        <div role="status" ref={tellPassingHeight}>
          {controller.isInfoMessagePresent() && (
            <div className="notice good">
              <i className="fa fa-check" aria-hidden="true" />
              <Lines messages={controller.messages.info} />
            </div>
          )}
          {controller.isCautionPresent() && (
            <div className="notice wait">
              <Lines messages={controller.messages.caution} />
            </div>
          )}
        </div>
        <div role="alert">
          {controller.isErrorMessagePresent() && (
            <div className="notice bad">
              <Lines messages={controller.messages.error} />
              <button type="button" className="button" onClick={copyErrors}>
                {translate('MESSAGE_DIALOG_OPTION_COPY')}
              </button>
              <button type="button" className="button" onClick={() => controller.hideMessage('error')}>
                {translate('MESSAGE_DIALOG_OPTION_OKAY')}
              </button>
            </div>
          )}
        </div>
      </div>
    )
  }),
)
