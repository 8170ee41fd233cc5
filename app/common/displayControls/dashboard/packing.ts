/** Packs the sections of a dashboard into rows, by the width that each asks for. */

interface Sized {
  readonly displayType?: string
}

type Groups<T> = readonly (readonly T[])[]

const checkDisplayType = (section: Sized | undefined, displayType: string) => section?.displayType === displayType
export const isFullPageSection = (section?: Sized) => checkDisplayType(section, 'Full-Page')
export const isThreeFourthPageSection = (section?: Sized) => checkDisplayType(section, 'LAYOUT_75_25')
export const isOneFourthPageSection = (section?: Sized) => checkDisplayType(section, 'LAYOUT_25_75')

const lastOf = <T>(groups: Groups<T>) => groups.at(-1) ?? []

/** The section joins the last group, or else begins a new one. */
const placed = <T>(groups: Groups<T>, section: T, joins: boolean): Groups<T> =>
  joins ? [...groups.slice(0, -1), [...lastOf(groups), section]] : [...groups, [section]]

export const containsThreeFourthPageSection = (group: readonly Sized[]) => group.some(isThreeFourthPageSection)

function groupThreeFourthPageSection<T extends Sized>(groups: Groups<T>, section: T): Groups<T> {
  const last = lastOf(groups)
  return placed(groups, section, last.length === 0 || (last.length === 1 && isOneFourthPageSection(last[0])))
}

/** A quarter completes three quarters that stand alone, and keeps itself free for three quarters that follow. */
function addOneFourthElementToLastSection(last: readonly Sized[], next: Sized | undefined): boolean {
  return containsThreeFourthPageSection(last) ? last.length === 1 : !isThreeFourthPageSection(next)
}

/** A section that names no width, or one that doesn't exist, takes half a row. */
function groupSectionsIfNotFullPage<T extends Sized>(groups: Groups<T>, section: T, next: T | undefined): Groups<T> {
  const last = lastOf(groups)
  if (isThreeFourthPageSection(section)) return groupThreeFourthPageSection(groups, section)
  if (isOneFourthPageSection(section)) return placed(groups, section, addOneFourthElementToLastSection(last, next))
  return placed(groups, section, !containsThreeFourthPageSection(last))
}

/** Some groups may be empty. */
export function groupSectionsByType<T extends Sized>(sections: readonly T[]): Groups<T> {
  return sections.reduce<Groups<T>>(
    (groups, section, index) =>
      isFullPageSection(section)
        ? [...placed(groups, section, lastOf(groups).length === 0), []]
        : groupSectionsIfNotFullPage(groups, section, sections[index + 1]),
    [[]],
  )
}
