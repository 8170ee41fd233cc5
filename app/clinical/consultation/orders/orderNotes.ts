import type { TestOrder } from '../../../common/domain/consultation/testOrder'
import { model } from '../../../common/page/model'

/** The note of one order while its dialog is open. The order gets it only with "OK". */
export class OrderNotes {
  text: string

  constructor(readonly order: TestOrder) {
    this.text = order.commentToFulfiller ?? ''
    model(this)
  }

  /** Puts the request for a print in front, once. */
  appendPrintNotes(request: string): void {
    if (!this.text.includes(request)) this.text = `${request} ${this.text}`
  }
}
