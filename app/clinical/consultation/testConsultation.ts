import { onTestFinished, vi } from 'vitest'
import { cases } from '../../../sandbox/server/hospital/cases'
import { newEncounters, told } from '../../../tests/consultation/records'
import { aClinicalPage, dashboardOf } from '../../../tests/device/clinicalPage'
import type { Controller } from '../../common/page/screen'
import type { ClinicalServices } from '../clinicalServices'
import { ConsultationController, type ConsultationInputs } from './header/consultationController'

type Options = Parameters<typeof aClinicalPage>[0] & { readonly patient?: { readonly uuid: string } }

/** A patient's consultation as its header and its boards work on it, without anything being drawn. */
export async function aConsultation({ patient = cases.longTerm, ...options }: Options = {}) {
  const clinical = await aClinicalPage(options)
  const { device, page } = clinical
  const added = newEncounters(device.server, patient.uuid)
  let header: ConsultationController | undefined
  let shown: Controller | undefined
  let stopHeader: (() => void) | undefined
  onTestFinished(() => stopHeader?.())
  const currentHeader = () => header as ConsultationController

  /** Opens a board by the end of its route, and answers its controller once that has started. */
  async function board<C extends object, I>(route: string, Board: new (page: ClinicalServices, inputs: I) => C) {
    shown?.leave?.()
    const inputs = (await clinical.open(dashboardOf(patient, route))) as ConsultationInputs
    if (header?.inputs.consultationContext !== inputs.consultationContext) {
      stopHeader?.()
      header = new ConsultationController(page, inputs)
      stopHeader = header.start()
    }
    const controller = new Board(page, inputs as I)
    shown = controller
    shown.start?.()
    await vi.waitUntil(() => !page.spinner.isWaiting, 10_000)
    return controller
  }

  return {
    ...clinical,
    board,
    header: currentHeader,
    current: () => currentHeader().inputs.consultationContext.current,
    save: () => currentHeader().save(),
    /** What stands in the encounters that the server has got, after a device has sent what waits. */
    async atServer() {
      if (device.platform !== 'online') await device.synchronise()
      return added().map(told)
    },
  }
}

/** Until a list or a catalogue that a board has asked for is there, or has failed. */
export const settled = (load: { readonly state: string }) => vi.waitUntil(() => load.state !== 'loading', 10_000)
