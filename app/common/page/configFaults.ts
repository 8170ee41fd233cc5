import { BrokenFile } from '../util/brokenFile'
import type { MessagingService } from './messages/messages'

/** Something can't be shown because of a setting. The person has been told which. */
export class SettingFault extends BrokenFile {}

/** Tells of settings that can have no effect, each once while the page is open: its screens read them again and again. */
export class ConfigFaults {
  private readonly told = new Set<string>()

  constructor(private readonly services: { readonly messagingService: Pick<MessagingService, 'showMessage'> }) {}

  /** @param place The file and the key, such as "clinical/app.json: config.program". */
  tell(reason: string, place: string): void {
    const text = String(new BrokenFile(reason, place))
    if (this.told.has(text)) return
    this.told.add(text)
    this.services.messagingService.showMessage('error', text)
  }

  refuse(reason: string, place: string): never {
    this.tell(reason, place)
    throw new SettingFault(reason, place)
  }
}
