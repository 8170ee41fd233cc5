/*
 * Sorts the configured attribute types into the parts of the patient form, once, in the
 * constructor. With settings, a type goes to the first section that lists it, or into rows of two
 * if none does, while hidden and reserved names are left out; without settings all of them go into
 * rows. The methods for rows and sections then only read what was sorted, so other settings need a
 * new instance.
 */
import type { AttributeTypeRecord } from './attributeTypeMapper'
import type { IdentifierType } from './identifier'

interface SectionSettings {
  readonly title?: string
  readonly translationKey?: string
  readonly shortcutKey?: string
  readonly expanded?: boolean
  readonly order?: number
}

/** By the key of a section. "hidden" lists what is never shown, and "defaults" holds values instead of a list. */
export type PatientInformation = Readonly<
  Record<string, (SectionSettings & { readonly attributes?: readonly string[] }) | null | undefined>
>

export interface AttributeSection extends SectionSettings {
  readonly key: string
  readonly attributes: readonly AttributeTypeRecord[]
}

export const LOCAL_NAMES = ['givenNameLocal', 'middleNameLocal', 'familyNameLocal'] as const
const NEVER_PLACED: readonly string[] = ['healthCenter', ...LOCAL_NAMES]

/**
 * Each even index starts a row and odd ones add nothing: three items give one pair and a row of
 * one.
 */
const inPairs = <T>(items: readonly T[]): T[][] =>
  items.flatMap((_, index) => (index % 2 ? [] : [items.slice(index, index + 2)]))

/**
 * Sections are tried in the order of their keys, not by `order`, so a name listed twice belongs to
 * the earlier key.
 */
function sectionKeyOf({ name }: AttributeTypeRecord, information: PatientInformation): string | undefined {
  return Object.keys(information).find(key => key !== 'defaults' && information[key]?.attributes?.includes(name))
}

/**
 * A section arises with its first attribute, so one whose names are all unknown gets no entry. Its
 * attributes follow the order of `types`, not that of the list.
 */
function sectionsOf(types: readonly AttributeTypeRecord[], information: PatientInformation) {
  const sections = new Map<string, AttributeSection>()
  for (const type of types) {
    const key = sectionKeyOf(type, information)
    if (key === undefined) continue
    const { title, expanded, translationKey, shortcutKey, order } = information[key] ?? {}
    const attributes = [...(sections.get(key)?.attributes ?? []), type]
    sections.set(key, { key, title, expanded, translationKey, shortcutKey, order, attributes })
  }
  return sections
}

/**
 * A section without `order` goes to the end; equal places keep the order in which the sections
 * arose.
 */
const placeOf = ({ order }: AttributeSection) => order ?? Number.MAX_SAFE_INTEGER

/** The hospital's kinds of attributes and numbers, and where the patient form asks for each. */
export class PatientConfig {
  readonly attributeRows: readonly (readonly AttributeTypeRecord[])[]
  private readonly sections?: ReadonlyMap<string, AttributeSection>

  constructor(
    readonly attributeTypes: readonly AttributeTypeRecord[],
    readonly identifierTypes: readonly IdentifierType[],
    patientInformation?: PatientInformation | null,
  ) {
    if (!patientInformation) {
      this.attributeRows = inPairs(attributeTypes)
      return
    }
    // These drop out before anything is placed, so a hidden name stays hidden even if another
    // section lists it.
    const unplaced = [...NEVER_PLACED, ...(patientInformation.hidden?.attributes ?? [])]
    const shown = attributeTypes.filter(({ name }) => !unplaced.includes(name))
    this.attributeRows = inPairs(shown.filter(type => sectionKeyOf(type, patientInformation) === undefined))
    this.sections = sectionsOf(shown, patientInformation)
  }

  get(attributeTypeUuid: string): AttributeTypeRecord | undefined {
    return this.attributeTypes.find(({ uuid }) => uuid === attributeTypeUuid)
  }

  customAttributeRows() {
    return this.attributeRows
  }

  /**
   * Undefined means that there were no settings, while an empty object means that no section got
   * an attribute.
   */
  getPatientAttributesSections(): Readonly<Record<string, AttributeSection>> | undefined {
    return this.sections && Object.fromEntries(this.sections)
  }

  getOrderedPatientAttributesSections(): AttributeSection[] {
    return [...(this.sections?.values() ?? [])].sort((first, second) => placeOf(first) - placeOf(second))
  }

  /** The name in the local script is asked for only where the hospital has all three of its parts. */
  local() {
    const [given, middle, family] = LOCAL_NAMES.map(part => this.attributeTypes.find(({ name }) => name === part))
    if (!given || !middle || !family) return { showNameField: false } as const
    return {
      showNameField: true,
      labelForNameField: given.description,
      placeholderForGivenName: given.description,
      placeholderForMiddleName: middle.description,
      placeholderForFamilyName: family.description,
    } as const
  }
}
