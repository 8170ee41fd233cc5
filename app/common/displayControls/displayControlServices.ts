import type { Registrations } from '../page/createPage'
import { VisitFormService } from './forms/visitFormService'
import { OrderService } from './orders/orderService'
import { PivotTableService } from './pivotTable/pivotTableService'

/** What the clinical page's controls ask of the server, on every platform. */
export const displayControlServices = {
  orderService: OrderService,
  pivotTableService: PivotTableService,
  visitFormService: VisitFormService,
} satisfies Registrations
