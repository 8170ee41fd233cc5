import { asValue } from 'awilix'
import { type RuntimeServices, runtimeServices } from '../../app/common/appFramework/runtimeServices'
import { createPage } from '../../app/common/page/createPage'
import { type PageServices, pageServices } from '../../app/common/page/services'
import { type PrinterServices, printerServices } from '../../app/common/uiHelper/print/printerServices'
import { type UiHelperServices, uiHelperServices } from '../../app/common/uiHelper/uiHelperServices'
import ownTexts from '../../app/i18n/registration/locale_en.json'
import hospitalTexts from '../../zanvik_config/openmrs/i18n/registration/locale_en.json'

const TEXTS = 'registration/locale_en.json'

/** The services of a real page, with the English texts of the registration. */
export const { services } = createPage<PageServices & RuntimeServices & UiHelperServices & PrinterServices>(
  pageServices,
  runtimeServices,
  uiHelperServices,
  printerServices,
  {
    packedTexts: asValue({ base: { [TEXTS]: ownTexts }, custom: { [TEXTS]: hospitalTexts } }),
    configurations: asValue({ genderMap: () => ({ F: 'Female', M: 'Male' }) }),
  },
)

export const textsAreThere = () => services.$zanvikTranslate.init({ app: 'registration', shouldMerge: true })
