import { asFunction } from 'awilix'
import type { Registrations } from '../page/createPage'
import { Markup } from '../page/markup'
import type { Constants } from '../util/constants'
import { registerDisplayFilters } from './displayFilters'
import { Printer } from './printer'

/** For pages that print and draw the implementation's layouts. */
export interface PrinterServices {
  readonly markup: Markup
  readonly printer: Printer
}

function createMarkup({ constants }: { readonly constants: Constants }): Markup {
  const markup = new Markup()
  registerDisplayFilters(markup, constants)
  return markup
}

export const printerServices = {
  markup: asFunction(createMarkup).singleton(),
  printer: Printer,
} satisfies Registrations
