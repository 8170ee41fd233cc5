import type { ProviderRecord } from '../records/user'
import { model } from './model'

/**
 * What belongs to the whole page while it is open. `User` is the logged-in user as the authentication area models it.
 */
export class PageSession<User = unknown> {
  currentUser: User | null = null
  currentProvider: ProviderRecord | null = null
  /** The day that new records are dated back to, null for today. */
  retrospectiveDate: Date | null = null
  isBeingPrinted = false
  /** A screen holds edits that are not saved: nothing may take the person away from it. */
  unsaved = false

  constructor() {
    model(this)
  }
}
