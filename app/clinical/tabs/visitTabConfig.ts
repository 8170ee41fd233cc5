import type { AppService } from '../../common/appFramework/appService'
import { inDisplayOrder, type Listed, type Settings } from '../../common/displayControls/dashboard/section'
import type { Titled } from '../../common/i18n/titleTranslate'
import type { ConfigFaults } from '../../common/page/configFaults'
import { sameRecord } from '../../common/util/sameRecord'
import { copied, placeOf } from '../../common/util/settingPlaces'
import { ClinicalConstants } from '../constants'
import { identifierOf, type Tab, TabConfig, tellSharedTitles } from './tabConfig'

interface VisitSectionEntry extends Titled {
  readonly type?: string
  readonly displayOrder?: number
  readonly config?: Settings
  readonly isFaulty?: boolean
  readonly [setting: string]: unknown
}

/** A section as its control gets it: limited to one visit of one patient. */
export interface VisitSection extends VisitSectionEntry {
  readonly config: Settings & { readonly visitUuids: readonly string[]; readonly patientUuid: string }
}

interface VisitTab extends Tab<VisitSectionEntry> {
  /** This tab gets the sections that every installation has. */
  readonly defaultSections?: boolean
}

/** A visit's address names a tab by its title, which people can read. */
export const addressOf = (tab: Tab): string | undefined => tab.title || identifierOf(tab)

/** The tabs of one patient's visit pages. */
export class VisitTabConfig extends TabConfig<VisitTab> {
  /** Answers copies of a tab's sections, in order. One without settings has nothing to show. */
  setVisitUuidsAndPatientUuidToTheSections(
    visitUuids: readonly string[],
    patientUuid: string,
    tab = this.currentTab,
  ): VisitSection[] {
    return inDisplayOrder(tab?.sections)
      .filter(({ config, isFaulty }) => config || isFaulty)
      .map(section => {
        const { config = {} } = section
        return copied(section, { ...section, config: copied(config, { ...config, visitUuids, patientUuid }) })
      })
  }
}

const isTreatments = ({ title }: VisitSectionEntry) => title === 'Treatments'

/**
 * A tab's own section is laid over the mandatory one of its type, and stands beside it unless they are then the same.
 */
function withMandatory(own: readonly VisitSectionEntry[], mandatory: readonly VisitSectionEntry[]) {
  const sections = mandatory
    .filter(section => !(isTreatments(section) && own.some(isTreatments)))
    .map(section => ({ ...section, ...own.find(({ type }) => type === section.type) }))
  for (const section of own) if (!sections.some(known => sameRecord(known, section))) sections.push(section)
  return inDisplayOrder(sections)
}

export class VisitTabConfigService {
  private mandatory: readonly VisitSectionEntry[] | undefined

  constructor(
    private readonly services: {
      readonly appService: Pick<AppService, 'loadConfig' | 'loadMandatoryConfig'>
      readonly configFaults: ConfigFaults
    },
  ) {}

  async load(): Promise<VisitTabConfig> {
    const { appService, configFaults } = this.services
    const [mandatory, file] = await Promise.all([
      this.mandatorySections(),
      appService.loadConfig<Record<string, VisitTab>>('visit.json'),
    ])
    const tabs = Object.values(file)
    for (const section of tabs.flatMap(tab => Object.values(tab?.sections ?? {})))
      if (section && !section.config && !section.isFaulty)
        configFaults.tell('A section needs a "config"', placeOf(section) ?? 'visit.json')
    tellSharedTitles(tabs.filter(Boolean), configFaults)
    const defaultTab = tabs.find(tab => tab?.defaultSections)
    const sections = withMandatory(inDisplayOrder(defaultTab?.sections), mandatory)
    return new VisitTabConfig(tabs.map(tab => (tab === defaultTab ? { ...tab, sections } : tab)))
  }

  /** Their file is a part of the app, and stays as it is while the page is open. */
  async mandatorySections(): Promise<readonly VisitSectionEntry[]> {
    type File = { readonly sections?: Listed<VisitSectionEntry> }
    const read = () => this.services.appService.loadMandatoryConfig<File>(ClinicalConstants.mandatoryVisitConfigUrl)
    this.mandatory ??= inDisplayOrder((await read()).data.sections)
    return this.mandatory
  }
}
