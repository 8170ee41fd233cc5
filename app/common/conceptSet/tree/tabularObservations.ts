import type { Concept } from '../../domain/conceptMapper'
import { list } from '../../page/model'
import type { ConceptSetUi } from '../concepts/conceptSetUi'
import { ConceptNode } from './conceptNode'
import type { NodeKinds } from './treeNode'
import {
  type ConceptSetNodeRecord,
  type ConceptSetTreeNode,
  type ControlType,
  drawnMembersOf,
  liveMembersOf,
} from './treeNode'

declare module './treeNode' {
  interface NodeKinds {
    table: TabularObservations
  }
}

type Observation = NodeKinds['plain']

export class ObservationRow {
  constructor(readonly obsGroup: Observation) {}

  get concept(): Concept {
    return this.obsGroup.concept
  }

  get disabled(): boolean {
    return this.obsGroup.disabled
  }

  get cells(): readonly ConceptSetTreeNode[] {
    return drawnMembersOf(this.obsGroup)
  }

  void(): void {
    this.obsGroup.voided = true
  }

  cloneNew(): ObservationRow {
    return new ObservationRow(Object.assign(this.obsGroup.cloneNew(), { hidden: true }))
  }
}

/** Shows the groups of one concept as rows. They stay hidden among the parent's members, and are saved there. */
export class TabularObservations extends ConceptNode {
  readonly isTabularObs = true
  readonly rows: ObservationRow[]
  readonly columns: readonly Concept[]

  constructor(
    groups: readonly Observation[],
    private readonly parentObs: Pick<ConceptSetNodeRecord, 'groupMembers'>,
    private readonly config: ConceptSetUi,
  ) {
    const [first] = groups
    if (!first) throw new Error('A table needs a row')
    super(first.concept, config[first.concept.name])
    this.rows = list(groups.map(group => new ObservationRow(group)))
    this.columns = [...new Map(drawnMembersOf(first).map(({ concept }) => [concept.uuid, concept])).values()]
    this.disabled = first.disabled
  }

  getControlType(): ControlType {
    return 'tabular'
  }

  isFormElement(): boolean {
    return false
  }

  isValid(checkRequiredFields: boolean): boolean {
    return this.rows.every(row => liveMembersOf(row.obsGroup).every(cell => cell.isValid(checkRequiredFields)))
  }

  atLeastOneValueSet(): boolean {
    return this.rows.some(row => row.obsGroup.atLeastOneValueSet())
  }

  /** A table of as many empty rows, for the same parent. They are not among its members yet. */
  cloneNew(): TabularObservations {
    const groups = this.rows.map(row => row.cloneNew().obsGroup)
    const clone = new TabularObservations(groups, this.parentObs, this.config)
    clone.disabled = this.disabled
    return clone
  }

  /** Adds an empty row like the given one, at the end. */
  addNew(row: ObservationRow): ObservationRow {
    const added = row.cloneNew()
    this.rows.push(added)
    this.parentObs.groupMembers.push(added.obsGroup)
    return added
  }

  /** There is always a row to type into: answers the one that had to be added for that. */
  remove(row: ObservationRow): ObservationRow | undefined {
    row.void()
    this.rows.splice(this.rows.indexOf(row), 1)
    return this.rows.length ? undefined : this.addNew(row)
  }
}
