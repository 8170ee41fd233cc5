import { makeObservable, observableRef } from 'mobx'
import type { Listed } from '../../common/displayControls/dashboard/section'
import type { Titled } from '../../common/i18n/titleTranslate'
import type { ConfigFaults } from '../../common/page/configFaults'
import { placeOf } from '../../common/util/settingPlaces'

export interface Printing {
  readonly title?: string
  readonly header?: string
  readonly logo?: string
  readonly label?: string
  readonly shortcutKey?: string
  readonly showNameAndImage?: boolean
}

/** A tab of the dashboard or of the visit page. */
export interface Tab<Section = unknown> extends Titled {
  readonly displayByDefault?: boolean
  readonly sections?: Listed<Section>
  readonly printing?: Printing
}

/** What tells a tab from the others, also in an address. */
export const identifierOf = ({ translationKey, dashboardName, title }: Tab): string | undefined =>
  translationKey || dashboardName || title

/** Tabs without any title are told by their records. */
const isSame = (one: Tab, other: Tab) => one === other || (identifierOf(one) ?? one) === identifierOf(other)

/** Of two tabs with one title an address can open only the first. */
export function tellSharedTitles(tabs: readonly Tab[], faults: ConfigFaults): void {
  const titles = tabs.map(identifierOf)
  for (const [place, tab] of tabs.entries())
    if (titles[place] && titles.indexOf(titles[place]) < place)
      faults.tell(`Another tab is called "${titles[place]}"`, placeOf(tab) ?? 'the configuration')
}

export const hasPrinting = (tab: Tab | undefined) => Object.keys(tab?.printing ?? {}).length > 0

/** The configured tabs, which of them are open, and the one that is shown. */
export class TabConfig<T extends Tab> {
  readonly tabs: readonly T[]
  visibleTabs: readonly T[]
  currentTab: T | undefined

  /** @param entries The members of a configuration file, among which are settings of the file itself. */
  constructor(entries: readonly unknown[]) {
    this.tabs = entries.filter((entry): entry is T => typeof entry === 'object' && entry !== null)
    this.visibleTabs = this.tabs.filter(tab => tab.displayByDefault)
    this.currentTab = this.getFirstTab()
    makeObservable(this, { visibleTabs: observableRef, currentTab: observableRef })
  }

  getTab(id: string): T | undefined {
    return this.tabs.find(tab => identifierOf(tab) === id)
  }

  getFirstTab(): T | undefined {
    return this.visibleTabs[0]
  }

  switchTab(tab: T): void {
    if (!this.visibleTabs.some(open => isSame(open, tab))) this.visibleTabs = [...this.visibleTabs, tab]
    this.currentTab = tab
  }

  showTabs(): boolean {
    return this.tabs.length > 1
  }

  /** Whichever tab is closed, the first is shown afterwards. */
  closeTab(tab: T): void {
    if (tab.displayByDefault) return
    this.visibleTabs = this.visibleTabs.filter(open => !isSame(open, tab))
    this.currentTab = this.getFirstTab()
  }

  getUnOpenedTabs(): T[] {
    return this.tabs.filter(tab => !this.visibleTabs.includes(tab))
  }

  isCurrentTab(tab: T): boolean {
    return this.currentTab !== undefined && isSame(this.currentTab, tab)
  }

  showPrint(): boolean {
    return hasPrinting(this.currentTab)
  }

  getPrintConfigForCurrentTab(): Printing | undefined {
    return this.currentTab?.printing
  }
}
