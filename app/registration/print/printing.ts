/*
 * Completes a page's container for printing when a printer is first asked for, then resolves the
 * printer from it. The container is the memory: once it has a 'printer', later calls skip the
 * set-up, so paths and widgets are added to the markup a single time.
 */
import { type AwilixContainer, asFunction } from 'awilix'
import { observations, taking } from '../../common/displayControls/controlKinds'
import type { Uses } from '../../common/displayControls/frame/services'
import { ZanvikObservation } from '../../common/displayControls/observation/ZanvikObservation'
import { PivotTableService } from '../../common/displayControls/pivotTable/pivotTableService'
import { OF_PATIENT, registerRecordWidgets } from '../../common/displayControls/recordWidgets'
import { addServices } from '../../common/page/createPage'
import type { Markup } from '../../common/page/markup/markup'
import type { Printer } from '../../common/uiHelper/print/printer'
import { printerServices } from '../../common/uiHelper/print/printerServices'
import { inPassing } from '../inPassing'

const pivotTables = ({ constants, http }: Uses<'constants' | 'http'>) =>
  new PivotTableService({ constants, http: inPassing(http) })

/** Gives the page a printer, and its layouts the controls that they may place. */
export function printerOf(container: AwilixContainer): Printer {
  if (!container.hasRegistration('printer')) {
    // Comes before the markup is resolved and given its widgets. As a singleton, one pivot table
    // service serves all the tables of the layouts.
    addServices(container, { ...printerServices, pivotTableService: asFunction(pivotTables).singleton() })
    const markup = container.resolve<Markup>('markup')
    // A layout that writes the short path is told to write the long one, because the card printer
    // puts the number under primaryIdentifier.
    markup.ownPaths.set('patient.identifier', 'patient.primaryIdentifier.identifier')
    registerRecordWidgets(markup)
    // Without the tables and graphs that a dashboard's section adds.
    markup.registerWidget('zanvik-observation', ZanvikObservation, { ...OF_PATIENT, ...taking(observations) })
  }
  return container.resolve<Printer>('printer')
}
