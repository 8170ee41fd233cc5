import type { AwilixContainer } from 'awilix'
import { registerRecordWidgets } from '../../common/displayControls/recordWidgets'
import { addServices } from '../../common/page/createPage'
import type { Markup } from '../../common/page/markup/markup'
import type { Printer } from '../../common/uiHelper/print/printer'
import { printerServices } from '../../common/uiHelper/print/printerServices'

/** Gives the page a printer, and its layouts the controls that they may place. */
export function printerOf(container: AwilixContainer): Printer {
  if (!container.hasRegistration('printer')) {
    addServices(container, printerServices)
    registerRecordWidgets(container.resolve<Markup>('markup'))
  }
  return container.resolve<Printer>('printer')
}
