import { type StoreChoice, storeOf } from '../../common/offline/store/storeOf'
import type { Envelope } from '../../common/records/common'
import type { AddressMatch } from '../../common/records/metadata'
import { withoutAccents } from '../../common/util/text/text'
import { defaults } from '../constants'

export interface AddressSuggestion {
  readonly value: string
  readonly label: string
  readonly addressField: AddressMatch
}

/** As many as the places that hold a name can be. */
const MOST_OF_ONE_NAME = 5000

export type AddressAnswer = Partial<Envelope<readonly AddressMatch[]>>

/** The places that the device has downloaded. */
export class AddressHierarchyService {
  constructor(private readonly services: StoreChoice) {}

  /**
   * Names that are what was typed come first, then those that begin with it; a tablet's shell gives them in any order.
   * Only where further letters can tell places apart is the list cut.
   */
  async search(addressField: string, query: string, parentUuid?: string): Promise<AddressAnswer> {
    const most = defaults.maxAutocompleteResults
    const searchString = this.services.offlineService.isAndroidApp() ? query : query.replace(/[()]/g, '\\$&')
    const ask = async (limit: number) => {
      const { data = [] } = await storeOf(this.services).searchAddress({
        searchString,
        addressField,
        parentUuid,
        limit,
      })
      return data.toSorted((one, other) => rankOf(one) - rankOf(other))
    }
    const typed = withoutAccents(query)
    const rankOf = ({ name }: AddressMatch) => {
      const text = withoutAccents(name)
      return [text === typed, text.startsWith(typed), true].indexOf(true)
    }
    const found = await ask(most)
    if (found.length < most || !found.some(place => rankOf(place) === 0)) return { data: found }
    return { data: (await ask(MOST_OF_ONE_NAME)).filter((place, index) => index < most || rankOf(place) === 0) }
  }

  getAddressDataResults({ data = [] }: AddressAnswer): AddressSuggestion[] {
    return data.map(entry => ({
      value: entry.name,
      label: [entry.name, this.getNextAvailableParentName(entry)].filter(Boolean).join(', '),
      addressField: entry,
    }))
  }

  getNextAvailableParentName({ parent }: AddressMatch): string {
    return parent ? parent.name || this.getNextAvailableParentName(parent) : ''
  }
}
