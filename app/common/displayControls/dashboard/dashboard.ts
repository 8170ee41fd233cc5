import type { DiseaseTemplate } from '../../domain/diseaseTemplates/diseaseTemplate'
import type { Translation } from '../../page/translation'
import { copied } from '../../util/settingPlaces'
import { groupSectionsByType } from './packing'
import { inDisplayOrder, type Listed, Section, type SectionEntry } from './section'

interface DashboardRecord {
  readonly sections?: Listed<SectionEntry>
  readonly startDate?: string | null
  readonly endDate?: string | null
}

/** The rows of a dashboard. */
export type SectionGroups = readonly (readonly Section[])[]

/** The sections of one dashboard, in order. They are copies: the configuration stays as it is. */
export class Dashboard {
  private constructor(private readonly sections: readonly Section[]) {}

  static create({ sections, startDate, endDate }: DashboardRecord, translate?: Translation['translate']): Dashboard {
    const dates = startDate || endDate ? { startDate, endDate } : {}
    return new Dashboard(
      inDisplayOrder(sections).map(entry => Section.create(copied(entry, { ...entry, ...dates }), translate)),
    )
  }

  /** The first of its type. */
  getSectionByType(type: string): Partial<Section> {
    return this.sections.find(section => section.type === type) ?? {}
  }

  /** Tells a section from the others, whichever row it comes to stand in. */
  placeOf(section: Section): number {
    return this.sections.indexOf(section)
  }

  /** All sections in their rows, but for the disease templates of which nothing is recorded. */
  getSections(diseaseTemplates: readonly DiseaseTemplate[] = []): SectionGroups {
    const isWorthShowing = ({ type, templateName, isFaulty }: Section) =>
      type !== 'diseaseTemplate' ||
      isFaulty ||
      diseaseTemplates.some(one => one.name === templateName && one.notEmpty())
    return groupSectionsByType(this.sections.filter(isWorthShowing))
  }
}
