import type { ProviderRecord } from '../records/user'
import { list, model } from './model'

/**
 * What belongs to the whole page while it is open. `User` is the logged-in user as the authentication area models it.
 */
export class PageSession<User = unknown> {
  currentUser: User | null = null
  currentProvider: ProviderRecord | null = null
  /** The day that new records are dated back to, null for today. */
  retrospectiveDate: Date | null = null
  /** True only in the session that a sheet is drawn with. What stands on the screen meanwhile is not for paper. */
  isBeingPrinted = false
  private readonly forms = list<() => boolean>()
  private readonly formsAtServer = list<() => boolean>()

  constructor() {
    model(this)
  }

  /** Some open form holds entries that are not saved: nothing may take the person away from it. */
  get unsaved(): boolean {
    return this.forms.some(hasEntries => hasEntries())
  }

  /** Among them are entries that a device, too, can save only at the server. */
  get unsavedAtServer(): boolean {
    return this.formsAtServer.some(hasEntries => hasEntries())
  }

  /** Counts a form for as long as it is open; answers what ends that. Screens and widgets do it for `hasUnsaved`. */
  watchForm(hasEntries: () => boolean, savesAtServer = false): () => void {
    const lists = savesAtServer ? [this.forms, this.formsAtServer] : [this.forms]
    for (const forms of lists) forms.push(hasEntries)
    return () => {
      for (const forms of lists) forms.remove(hasEntries)
    }
  }
}
