import { list } from '../model'
import type { PageEvents } from '../pageEvents'

/** `info` tells of a success. What has not happened, though nobody is at fault, is a `caution`. */
export type MessageLevel = 'error' | 'info' | 'caution'

export interface Message {
  /** A text, or the key of one. */
  readonly value: string
  readonly isServerError: boolean
}

/** Texts of configured rules may name their key as "{{'KEY' | translate}}". */
export const messageKey = (text: string) => text.match(/^\{\{\s*'([^']+)'\s*\|\s*translate\s*\}\}$/)?.[1] ?? text

/** Long enough to be read: who has saved expects that word, and a caution is a sentence or two. */
const SHOWN_FOR: { readonly [level in MessageLevel]?: number } = { info: 4000, caution: 8000 }

/** What the page tells the person: errors until they are dismissed, other messages for a few seconds. */
export class MessagingService {
  private readonly hiding: { [level in MessageLevel]?: ReturnType<typeof setTimeout> } = {}
  readonly messages = { error: list<Message>(), info: list<Message>(), caution: list<Message>() }

  constructor(services: { readonly pageEvents: PageEvents }) {
    services.pageEvents.on('event:serverError', text => this.showMessage('error', text, 'serverError'))
  }

  /** A text that is shown already moves to the end. */
  showMessage(level: MessageLevel, text: string, errorEvent?: 'serverError'): void {
    const time = SHOWN_FOR[level]
    if (time) {
      // Or an earlier message would take this one along, and who works fast would not see that the work is saved.
      clearTimeout(this.hiding[level])
      this.hiding[level] = setTimeout(() => this.hideMessages(level), time)
    }
    const shown = this.messages[level]
    const others = shown.filter(message => message.value !== text)
    shown.splice(0, shown.length, ...others, { value: text, isServerError: errorEvent !== undefined })
  }

  /** Says why something was not done. An earlier "Saved" that is still shown would contradict it. */
  refuse(text: string): void {
    this.hideMessages('info')
    this.showMessage('error', text)
  }

  /** Takes one text back that no longer holds. */
  withdraw(level: MessageLevel, text: string): void {
    this.messages[level].replace(this.messages[level].filter(message => message.value !== text))
  }

  hideMessages(level: MessageLevel): void {
    this.messages[level].length = 0
  }

  clearAll(): void {
    for (const level of ['error', 'info', 'caution'] as const) this.hideMessages(level)
  }
}
