import { action, observable } from 'mobx'
import type { AddressMatch } from '../../common/records/metadata'
import { oneAtATime } from '../../common/util/calls/oneAtATime'
import { ofName, withoutAccents } from '../../common/util/text/text'
import type { RegistrationServices } from '../registrationServices'
import type { AddressLevel } from '../start/settings'
import type { AddressAnswer, AddressSuggestion } from './addressHierarchyService'

interface AddressHierarchy {
  readonly showAddressFieldsTopDown?: boolean
  readonly strictAutocompleteFromLevel?: string
}

export interface ShownLevel extends AddressLevel {
  /** Takes only what the hierarchy offers. */
  readonly isStrictEntry: boolean
}

/** What of a level counts as chosen. */
interface Selected {
  /** Picked, filled in by a pick, or saved on a strict level. */
  readonly name?: string
  /** The place that the level below is searched under. */
  readonly uuid?: string
}

type Held = readonly [field: string, value: unknown, selected: Selected | undefined]

/**
 * The address of the patient form. From the bottom up each level is searched by its name alone; from the top down,
 * under the place chosen above it.
 */
export class AddressFieldsController {
  readonly isTopDown: boolean
  /** From the top down, however they are shown. */
  private readonly levels: readonly ShownLevel[]
  private readonly selected = observable<Record<string, Selected | undefined>>({}, undefined, { deep: false })
  /** The field that was typed into last, until its text is chosen or looked up. */
  private typedField: string | undefined
  /** The field that was changed last, with what it and the levels below it held until then. */
  private before: { readonly field: string; readonly text: string; readonly held: readonly Held[] } | undefined
  /** What was typed or picked in its own field. The others have come from a saved address, or with a place below them. */
  private readonly ownFields = new Set<string>()

  constructor(
    private readonly services: Pick<RegistrationServices, 'addressHierarchyService' | 'settings'>,
    readonly address: Record<string, unknown>,
  ) {
    const { addressLevels, descriptor } = services.settings
    const hierarchy = descriptor.getConfigValue<AddressHierarchy>('addressHierarchy')
    const lastStrict = addressLevels.findIndex(level => level.addressField === hierarchy?.strictAutocompleteFromLevel)
    this.isTopDown = hierarchy?.showAddressFieldsTopDown === true
    this.levels = addressLevels.map((level, index) => ({ ...level, isStrictEntry: index <= lastStrict }))
    for (const { addressField: field, isStrictEntry } of this.levels)
      if (isStrictEntry) this.selected[field] = { name: this.textOf(field) }
  }

  /** Finds the places that the address names already, so that the levels below them are searched there. */
  async start(): Promise<void> {
    for (const { addressField: field } of this.isTopDown ? this.levels : []) {
      const name = this.textOf(field)
      const { data = [] } = name ? await this.getAddressEntryList(field, name) : {}
      const entry = data.find(each => each.name.toLowerCase() === name.toLowerCase()) ?? data[0]
      if (!entry || name !== this.textOf(field) || this.selected[field]?.uuid) return
      this.selected[field] = { ...this.selected[field], uuid: entry.uuid }
    }
  }

  get shownLevels(): readonly ShownLevel[] {
    return this.isTopDown ? this.levels : this.levels.toReversed()
  }

  textOf(field: string): string {
    return String(this.address[field] ?? '')
  }

  isIllegal({ addressField: field, isStrictEntry }: ShownLevel): boolean {
    return isStrictEntry && this.textOf(field).trim() !== '' && !this.isPicked(field)
  }

  /** A tablet's keyboard puts a blank after a name, and some lists do. */
  private isPicked(field: string): boolean {
    return this.textOf(field).trim() === this.selected[field]?.name?.trim()
  }

  isReadOnly({ addressField, isStrictEntry }: ShownLevel): boolean {
    const [parent] = this.above(addressField)
    if (!this.isTopDown || !isStrictEntry || !parent) return false
    return !this.textOf(parent.addressField) || this.isIllegal(parent)
  }

  /** A locked field demands nothing, so the one that opens it must be filled. */
  isRequired(level: ShownLevel): boolean {
    if (level.required || this.isReadOnly(level)) return level.required === true
    const below = this.below(level.addressField)
    const open = below.findIndex(each => !this.isReadOnly(each))
    return below.slice(0, open < 0 ? undefined : open).some(({ required }) => required)
  }

  getAddressEntryList(field: string, text: string): Promise<AddressAnswer> {
    const parentUuid = this.isTopDown ? this.selected[this.above(field)[0]?.addressField ?? '']?.uuid : undefined
    return this.services.addressHierarchyService.search(field, text.trim(), parentUuid)
  }

  getAddressDataResults(answer: AddressAnswer): AddressSuggestion[] {
    return this.services.addressHierarchyService.getAddressDataResults(answer)
  }

  /**
   * Every change of a level's text, typed or picked. A letter that slips in and is taken out again costs nothing: the level
   * counts as chosen again if it did, and those below get back what they held.
   */
  readonly change = action((field: string, text: string) => {
    if (this.before?.field !== field)
      this.before = { field, text: this.textOf(field).trim(), held: this.heldFrom(field) }
    const isPutRight = text.trim() === this.before.text
    if (isPutRight)
      for (const [level, value, selected] of this.before.held) {
        this.address[level] = value
        this.selected[level] = selected
      }
    else this.clearFields(field)
    this.address[field] = this.isTopDown && !text ? null : text
    this.ownFields.add(field)
    this.typedField = isPutRight ? undefined : field
  })

  private heldFrom(field: string): Held[] {
    const levels = this.levels.slice(this.indexOf(field))
    return levels.map(({ addressField: level }) => [level, this.address[level], this.selected[level]])
  }

  /** A name that was typed in full counts as picked, if only one place has it and none above was chosen otherwise. */
  takeTyped(): Promise<void> {
    const { typedField } = this
    this.typedField = undefined
    return this.lookUp(typedField)
  }

  /** Whoever waits for the last one has waited for all. */
  private readonly lookUp = oneAtATime(async (field: string | undefined) => {
    const text = field && this.textOf(field)
    if (!field || !text) return
    const places = this.getAddressDataResults(await this.getAddressEntryList(field, text))
    const [place, ...others] = ofName(places, text, ({ value }) => [value])
    if (place && others.length === 0 && this.textOf(field) === text && this.liesWhereChosen(field, place)) {
      this.change(field, place.value)
      this.addressFieldSelected(field, place)
    }
  })

  /** Another block may have a village of this name, which the list lacks. */
  private liesWhereChosen(field: string, { addressField: entry }: AddressSuggestion): boolean {
    let place = entry.parent
    for (const { addressField: level } of this.above(field)) {
      const text = this.ownFields.has(level) && this.textOf(level).trim()
      if (place && text && withoutAccents(text) !== withoutAccents(place.name)) return false
      place = place?.parent
    }
    return true
  }

  /**
   * Follows the change that the pick has made. The levels above take the names of the place's parents, and clear
   * nothing.
   */
  readonly addressFieldSelected = action((field: string, { addressField: entry }: AddressSuggestion) => {
    this.typedField = undefined
    this.selected[field] = { uuid: entry.uuid }
    let place: AddressMatch | null | undefined = entry
    for (const filled of [field, ...this.above(field).map(level => level.addressField)]) {
      if (!place) return
      if (filled !== field) this.ownFields.delete(filled)
      // A namesake elsewhere has other places below it.
      if (filled !== field && this.textOf(filled) !== place.name) {
        this.clearFields(field)
        this.before = undefined
      }
      this.address[filled] = place.name
      this.selected[filled] = { ...this.selected[filled], name: place.name }
      place = place.parent
    }
  })

  /** What was picked under the old place cannot be under the new one. What was typed stays. */
  private clearFields(changed: string): void {
    for (const { addressField: field, isStrictEntry } of this.below(changed)) {
      // A strict level may be locked by now, where nobody would be told of a wrong text or could mend it.
      if (this.textOf(field) && (this.isPicked(field) || (this.isTopDown && isStrictEntry))) this.address[field] = null
      this.selected[field] = undefined
    }
  }

  private indexOf(field: string): number {
    return this.levels.findIndex(({ addressField }) => addressField === field)
  }

  private below(field: string): readonly ShownLevel[] {
    return this.levels.slice(this.indexOf(field) + 1)
  }

  /** The nearest first. */
  private above(field: string): ShownLevel[] {
    return this.levels.slice(0, this.indexOf(field)).reverse()
  }
}
