import type { MessageType } from '../contracts'

export interface Notice {
  readonly message: string
  readonly type: MessageType
}

/** The form's notice. Its outer block stays, so that a screen reader hears the text come. */
export function NotificationContainer({ notification }: { notification: Notice | undefined }) {
  return (
    <div role="status">
      {notification && (
        <div className="messages">
          <div className={`message-container ${notification.type}-message-container`}>
            <div className={`message-icon ${notification.type}`}>
              <i className="fa fa-check-circle" />
            </div>
            <div className="message-text">{notification.message}</div>
          </div>
        </div>
      )}
    </div>
  )
}
