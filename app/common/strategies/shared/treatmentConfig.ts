import {
  DURATION_UNITS,
  type Frequency,
  type StopReason,
  TreatmentConfig,
  type TreatmentSettings,
} from '../../domain/orders/drugs/treatmentConfig'
import type { ConfigFaults } from '../../page/configFaults'
import type { Translation } from '../../page/translation'
import type { Results } from '../../records/common'
import { placeIn } from '../../util/settingPlaces'
import type { ConfigurationDomainService, TreatmentDomainService } from '../domainServices'
import { knownOptions } from './knownOptions'

interface MedicationPage {
  readonly commonConfig?: TreatmentSettings
  readonly tabConfig?: Readonly<Record<string, TreatmentSettings>>
}

interface Services {
  readonly $zanvikTranslate: Translation
  readonly appService: { getAppDescriptor(): { getConfigForPage(page: string): object } | null | undefined }
  readonly configFaults: ConfigFaults
  readonly configurationService: ConfigurationDomainService
  readonly treatmentService: Pick<TreatmentDomainService, 'getConfig' | 'getNonCodedDrugConcept'>
}

/** Without a name, or for a tab that is not configured, only the common settings apply. */
export type TreatmentConfigLoader = (tabConfigName?: string | null) => Promise<TreatmentConfig>

const FILE = 'clinical/medication.json'
const OFFERED_FIRST = ['SOS', 'Immediately']

const urgentFirst = (frequencies: readonly Frequency[]) => [
  ...OFFERED_FIRST.flatMap(first => frequencies.filter(({ name }) => name === first)),
  ...frequencies.filter(({ name }) => !OFFERED_FIRST.includes(name)),
]

export const treatmentConfig =
  (services: Services): TreatmentConfigLoader =>
  async tabConfigName => {
    const { appService, configFaults, configurationService, treatmentService } = services
    const [answer, { stoppedOrderReasonConfig }, nonCodedDrug] = await Promise.all([
      treatmentService.getConfig(),
      configurationService.getConfigurations(['stoppedOrderReasonConfig']),
      treatmentService.getNonCodedDrugConcept(),
    ])
    const master = answer?.data as TreatmentSettings | undefined
    if (!master || typeof master !== 'object') throw new Error('The configuration of drug orders is missing')
    const page: MedicationPage = appService.getAppDescriptor()?.getConfigForPage('medication') ?? {}
    const tab = (tabConfigName && page.tabConfig?.[tabConfigName]) || {}
    if (tabConfigName && !page.tabConfig?.[tabConfigName])
      configFaults.tell(`There is no tab "${tabConfigName}"`, placeIn(FILE, ['tabConfig']))
    const reasons = stoppedOrderReasonConfig as Partial<Results<{ readonly answers?: StopReason[] }>> | undefined
    const lists = {
      ...master,
      durationUnits: DURATION_UNITS,
      frequencies: urgentFirst(master.frequencies ?? []),
      ...page.commonConfig,
      ...tab,
    }
    const tell = (reason: string, ...path: string[]) =>
      configFaults.tell(reason, placeIn(FILE, ['tabConfig', tabConfigName ?? '', 'inputOptionsConfig', ...path]))
    const settings: TreatmentSettings = {
      ...lists,
      inputOptionsConfig: tab.inputOptionsConfig && knownOptions(tab.inputOptionsConfig, lists, tell),
      drugOrderHistoryConfig: tab.drugOrderHistoryConfig,
      stoppedOrderReasonConcepts: reasons?.results?.[0]?.answers,
      nonCodedDrugconcept: nonCodedDrug ? { uuid: nonCodedDrug } : undefined,
    }
    return new TreatmentConfig(settings, services.$zanvikTranslate)
  }
