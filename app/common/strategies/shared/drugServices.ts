/*
 * Registers the drug services for pages that ask for them. `treatmentConfig` is a plain function
 * and not a class, so it is wrapped in `asFunction`, and as a singleton it is built once per
 * container.
 */
import { asFunction } from 'awilix'
import type { Registrations } from '../../page/createPage'
import { DrugService } from './drugService'
import { OrderSetService } from './orderSetService'
import { type TreatmentConfigLoader, treatmentConfig } from './treatmentConfig'

export interface DrugServices {
  readonly drugService: DrugService
  readonly orderSetService: OrderSetService
  readonly treatmentConfig: TreatmentConfigLoader
}

/** What a page needs that shows or writes prescriptions. */
export const drugServices = {
  drugService: DrugService,
  orderSetService: OrderSetService,
  treatmentConfig: asFunction(treatmentConfig).singleton(),
} satisfies Registrations
