/*
 * Wraps a visit record in an object that answers questions about its state, place and type.
 */
import type { VisitRecord } from '../../records/encounter'
import { DateUtil } from '../../util/dates/dateUtil'

/** A patient's visits, the newest first, and the one that is open where the user works. */
export interface VisitHistory {
  readonly visits: readonly VisitHistoryEntry[]
  readonly activeVisit?: VisitHistoryEntry
}

type VisitType = string | { readonly name?: string; readonly display?: string }

export class VisitHistoryEntry {
  /**
   * `declare` gives the type without creating a field, so a property that the record lacks is
   * absent here too.
   */
  declare readonly uuid: string
  declare readonly visitType?: VisitType | null
  declare readonly startDatetime?: string
  declare readonly stopDatetime?: string | null
  declare readonly location?: { readonly uuid?: string } | null
  declare readonly encounters?: readonly { readonly uuid: string }[]

  constructor(visit: VisitRecord) {
    Object.assign(this, visit)
  }

  isActive(): boolean {
    // Only null means open. A record without the field is not active.
    return this.stopDatetime === null
  }

  /** An open visit counts as one of today. */
  isOneDayVisit(): boolean {
    return this.isActive() || DateUtil.isSameDate(this.startDatetime, this.stopDatetime)
  }

  isFromCurrentLocation(visitLocationUuid: string | null | undefined): boolean {
    // Without the first check, an undefined location would equal the missing location of a visit
    // and the answer would be true.
    return Boolean(visitLocationUuid) && this.location?.uuid === visitLocationUuid
  }

  getVisitType(): string | undefined {
    // An empty name also gives way to the display text.
    return typeof this.visitType === 'string' ? this.visitType : this.visitType?.name || this.visitType?.display
  }
}
