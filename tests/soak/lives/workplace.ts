import type { LoadedEncounter } from '../../../app/common/domain/consultation/consultation'
import type { Dice } from '../../../sandbox/server/hospital/seed'
import type { Kind } from '../facts'
import type { Change } from '../ledger'

export interface Entered {
  readonly kind: Kind
  readonly what: string
  readonly change: number | undefined
  /** The encounter in which it was saved, if the screen shows several as one and this is a correction. */
  readonly savedIn?: string | undefined
}

/** An open screen that records into an encounter of the patient. */
export interface Workplace {
  /** When it was drawn. */
  shownAt: number
  /** Of the encounter on the screen, if there is one. */
  readonly encounterUuid: string | null | undefined
  readonly encounterDateTime: unknown
  /** What the screen shows as saved. */
  readonly encounter: LoadedEncounter | undefined
  readonly errors: readonly unknown[]
  /** Opens it as the encounter is now; who `comesBack` has not left the page. */
  open(comesBack?: boolean): Promise<void>
  /** The encounter into which a save would go now, if it is there already. */
  goesInto(): Promise<string | null | undefined>
  enter(dice: Dice, change: number): Promise<readonly Entered[]>
  /** Answers whether it is shown as saved. */
  save(): Promise<boolean>
  changesOf(entries: readonly Entered[]): readonly Change[]
}
