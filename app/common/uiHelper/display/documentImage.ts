import type { Constants } from '../../util/constants/constants'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { thumbnailOf } from './storedFiles'

interface DocumentImageRecord {
  readonly concept?: { readonly name?: string }
  readonly obsDatetime?: DateValue
  readonly src?: string
  readonly encodedValue?: string
  readonly [field: string]: unknown
}

/** A picture of a patient's document, with its title and the address of its small form. */
export class DocumentImage {
  declare readonly concept?: { readonly name?: string }
  declare readonly obsDatetime?: DateValue
  declare readonly src?: string
  declare readonly encodedValue?: string
  readonly title: string
  readonly thumbnail: string | null
  readonly [field: string]: unknown

  /** No field of the record: it must not travel with a copy of the image. */
  readonly #dateFormat: string

  constructor(data: DocumentImageRecord, constants: Pick<Constants, 'dateDisplayFormat'>) {
    this.#dateFormat = constants.dateDisplayFormat
    Object.assign(this, data)
    this.title = this.getTitle()
    this.thumbnail = this.getThumbnail()
  }

  getTitle(): string {
    const date = this.obsDatetime && DateUtil.getDateTimeInSpecifiedFormat(this.obsDatetime, this.#dateFormat)
    return [this.concept?.name, date].filter(Boolean).join(', ')
  }

  getThumbnail(): string | null {
    const address = this.src || this.encodedValue
    return address ? thumbnailOf(address) : null
  }
}
