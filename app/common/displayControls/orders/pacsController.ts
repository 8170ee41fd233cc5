import { Load } from '../../page/load/load'
import { model } from '../../page/model'
import { diagnosticLog } from '../../util/diagnosticLog'
import type { Uses } from '../frame/services'
import type { FulfilledOrder } from './orderService'
import { type OrderSources, type OrdersInputs, ordersOf } from './ordersController'

const PATIENCE = 10_000

export const labelOf = ({ concept }: FulfilledOrder) => concept.shortName || concept.name

/** The archive is somebody else's: it gets none of our headers and cookies, and its refusals are not our server's. */
async function isInArchive(address: string): Promise<boolean> {
  try {
    return (await fetch(address, { method: 'HEAD', credentials: 'omit', signal: AbortSignal.timeout(PATIENCE) })).ok
  } catch (failure) {
    diagnosticLog('The picture archive did not answer', failure)
    return false
  }
}

/** A few seconds after a press the browser blocks a new window, without telling. */
const mayOpenWindow = () => navigator.userActivation?.isActive ?? true

export class PacsController {
  readonly orders = new Load(() => ordersOf(this.services, this.inputs))
  /** The order whose image the archive is being asked for. */
  sought: FulfilledOrder | null = null
  /** By order, where an image was found too late for the browser to open a window by itself. */
  links: ReadonlyMap<FulfilledOrder, string> = new Map()
  private isShown = false

  constructor(
    private readonly services: OrderSources & Uses<'$zanvikTranslate' | 'constants' | 'messagingService'>,
    readonly inputs: OrdersInputs,
  ) {
    model(this, { services: false, inputs: false, orders: false, isShown: false })
  }

  start() {
    this.isShown = true
    return () => {
      this.isShown = false
    }
  }

  async openImage(order: FulfilledOrder): Promise<void> {
    if (this.sought) return
    const address = this.addressOf(order)
    this.sought = order
    const isFound = address !== undefined && (await isInArchive(address))
    this.sought = null
    // Over the next patient's page the image, or the word that there is none, would be taken for hers.
    if (!this.isShown) return
    if (isFound && mayOpenWindow()) window.open(address, '_blank', 'noopener')
    else if (isFound) this.links = new Map([...this.links, [order, address]])
    else this.tellOfNone(order)
  }

  private tellOfNone(order: FulfilledOrder): void {
    const { $zanvikTranslate, messagingService } = this.services
    messagingService.showMessage('info', $zanvikTranslate.translate('NO_IMAGE_YET_KEY', { order: labelOf(order) }))
  }

  private addressOf({ orderNumber }: FulfilledOrder): string | undefined {
    const { config, patient } = this.inputs
    const filled = (config?.pacsImageUrl ?? '')
      .replace('{{patientID}}', encodeURIComponent(patient.identifier ?? ''))
      .replace('{{orderNumber}}', encodeURIComponent(orderNumber))
    const address = filled ? new URL(filled, this.services.constants.hostURL || window.location.href) : undefined
    return address && ['http:', 'https:'].includes(address.protocol) ? address.href : undefined
  }
}
