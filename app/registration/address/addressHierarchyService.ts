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

export type AddressAnswer = Partial<Envelope<readonly AddressMatch[]>>

/** The places that the device has downloaded. */
export class AddressHierarchyService {
  constructor(private readonly services: StoreChoice) {}

  /** Names that begin with the typed letters come first; a tablet's shell gives them in any order. */
  async search(addressField: string, query: string, parentUuid?: string): Promise<AddressAnswer> {
    const searchString = this.services.offlineService.isAndroidApp() ? query : query.replace(/[()]/g, '\\$&')
    const { data = [] } = await storeOf(this.services).searchAddress({
      searchString,
      addressField,
      parentUuid,
      limit: defaults.maxAutocompleteResults,
    })
    const typed = withoutAccents(query)
    const isLater = ({ name }: AddressMatch) => Number(!withoutAccents(name).startsWith(typed))
    return { data: data.toSorted((one, other) => isLater(one) - isLater(other)) }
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
