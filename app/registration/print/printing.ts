import type { AwilixContainer } from 'awilix'
import { registerRecordWidgets } from '../../common/displayControls/recordWidgets'
import { addServices } from '../../common/page/createPage'
import type { Printer } from '../../common/uiHelper/print/printer'
import { type PrinterServices, printerServices } from '../../common/uiHelper/print/printerServices'

/** Gives the page a printer, and its layouts the controls that they may place. */
export function printerOf(container: AwilixContainer<PrinterServices>): Printer {
  if (!container.hasRegistration('printer')) {
    addServices(container, printerServices)
    registerRecordWidgets(container.cradle.markup)
  }
  return container.cradle.printer
}
