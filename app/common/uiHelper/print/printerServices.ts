import { asFunction } from 'awilix'
import { registerExtensionMarkup } from '../../appFramework/extensionViews/extensionMarkup'
import { type Titled, titleTranslate } from '../../i18n/titleTranslate'
import type { Registrations } from '../../page/createPage'
import { Markup } from '../../page/markup/markup'
import type { PageServices } from '../../page/services'
import { isAddressField } from '../../patient/addressFields'
import { isPatientField, type PatientFieldSources } from '../../patient/patientFields'
import { type PatientFilterSources, patientFilters } from '../../patient/patientFilters'
import { displayFilters } from '../display/displayFilters'
import { LayoutFiles } from './layoutFiles'
import { Printer } from './printer'

/** For pages that print and draw the implementation's layouts. The others do without the weight. */
export interface PrinterServices {
  readonly layoutFiles: LayoutFiles
  readonly markup: Markup
  readonly printer: Printer
}

function createMarkup(
  services: Pick<PageServices, 'constants'> &
    Pick<PrinterServices, 'layoutFiles'> &
    PatientFilterSources &
    PatientFieldSources,
): Markup {
  const translate = (key?: string) => key && services.$zanvikTranslate.translate(key)
  const title = (titled?: Titled | string) => titleTranslate(key => services.$zanvikTranslate.translate(key), titled)
  const markup = new Markup({ http: services.layoutFiles })
  markup.registerFilters({
    ...displayFilters(services.constants),
    ...patientFilters(services),
    translate,
    titleTranslate: title,
  })
  markup.fields.set('patient', name => isPatientField(services, name))
  markup.fields.set('patient.address', isAddressField)
  registerExtensionMarkup(markup)
  return markup
}

export const printerServices = {
  layoutFiles: LayoutFiles,
  markup: asFunction(createMarkup).singleton(),
  printer: Printer,
} satisfies Registrations
