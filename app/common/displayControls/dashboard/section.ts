import { type Titled, titleTranslate } from '../../i18n/titleTranslate'
import type { Translation } from '../../page/translation'
import { copied } from '../../util/settingPlaces'
import { toValidId } from '../../util/text/text'

export type Settings = Readonly<Record<string, unknown>>

/** One section of a dashboard, as it is configured. Its control reads further keys of its own. */
export interface SectionEntry extends Titled {
  readonly type?: string
  readonly isObservation?: boolean
  readonly displayOrder?: number
  readonly displayType?: string
  readonly templateName?: string
  readonly showOnlyInPrint?: boolean
  readonly dashboardConfig?: Settings
  readonly expandedViewConfig?: Settings
  readonly config?: Settings
  readonly orderType?: string
  readonly data?: Settings
  readonly patientAttributes?: readonly string[]
  readonly startDate?: string | null
  readonly endDate?: string | null
  /** It has a setting that can't be used, of which the person has been told. */
  readonly isFaulty?: boolean
  readonly [setting: string]: unknown
}

/** A copy of an entry, with its defaults. */
export interface Section extends SectionEntry {
  readonly data: Settings
  readonly isObservation: boolean
  readonly patientAttributes: readonly string[]
  /** Its line in the page's table of section views. */
  readonly viewName: string
  /** Of the element that it is shown in. */
  readonly id?: string
}

function idOf({ translationKey, title }: SectionEntry, translate?: Translation['translate']): string {
  const text = translationKey || title || ''
  return translate ? toValidId(titleTranslate(translate, text)) : text
}

export const Section = {
  create: (entry: SectionEntry, translate?: Translation['translate']): Section =>
    copied(entry, {
      ...entry,
      data: entry.data ?? {},
      isObservation: Boolean(entry.isObservation),
      patientAttributes: entry.patientAttributes ?? [],
      viewName: entry.isObservation ? 'observationSection' : (entry.type ?? ''),
      id: entry.type === 'custom' ? undefined : idOf(entry, translate),
    }),
}

/** Configuration gives sections as a list, or by names that mean nothing. */
export type Listed<T> = readonly T[] | Readonly<Record<string, T>>

const place = ({ displayOrder }: { readonly displayOrder?: number }) => Number(displayOrder ?? Number.MAX_SAFE_INTEGER)

/** Sections of equal order keep their places; those without one come last. */
export const inDisplayOrder = <T extends { readonly displayOrder?: number }>(sections: Listed<T> = []): T[] =>
  Object.values(sections)
    .filter(Boolean)
    .sort((one, other) => place(one) - place(other))
