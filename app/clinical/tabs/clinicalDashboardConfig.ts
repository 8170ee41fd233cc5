import type { AppService } from '../../common/appFramework/appService'
import type { SectionEntry } from '../../common/displayControls/dashboard/section'
import type { ConfigFaults } from '../../common/page/configFaults'
import { type Tab, TabConfig, tellSharedTitles } from './tabConfig'

export interface DashboardTab extends Tab<SectionEntry> {
  readonly maxRecentlyViewedPatients?: number
}

const RECENT_PATIENTS = 10

/** The tabs of one patient's dashboard. */
export class ClinicalDashboardConfig extends TabConfig<DashboardTab> {
  private readonly maxRecentlyViewedPatients = this.currentTab?.maxRecentlyViewedPatients || RECENT_PATIENTS

  getDiseaseTemplateSections(tab = this.currentTab): SectionEntry[] {
    return Object.values(tab?.sections ?? {}).filter(section => section?.type === 'diseaseTemplate')
  }

  getMaxRecentlyViewedPatients(): number {
    return this.maxRecentlyViewedPatients
  }
}

/**
 * Each patient's screens get tabs of their own: those that are open keep theirs when the next patient fails to load.
 */
export class ClinicalDashboardConfigService {
  /** Identifier of the tab that was shown last, of whichever patient. */
  rememberedTab: string | undefined

  constructor(
    private readonly services: {
      readonly appService: Pick<AppService, 'loadConfig'>
      readonly configFaults: ConfigFaults
    },
  ) {}

  async load(): Promise<ClinicalDashboardConfig> {
    const { appService, configFaults } = this.services
    const config = new ClinicalDashboardConfig(Object.values(await appService.loadConfig('dashboard.json')))
    tellSharedTitles(config.tabs, configFaults)
    return config
  }
}
