import { List } from 'immutable'
import type { ControlRecord } from './ControlRecord'
import { brotherPrefix, getUpdatedFormFieldPath, instanceNumber } from './formNamespace'
import type { Obs, ObsList } from './Obs'

const isLive = ({ active, voided }: ControlRecord): boolean => active && !voided

/** Every record that was not removed, each before those inside it. The root is none of them. */
export function liveRecords(tree: ControlRecord, found: ControlRecord[] = []): ControlRecord[] {
  tree.children?.forEach(child => {
    if (!isLive(child)) return
    found.push(child)
    liveRecords(child, found)
  })
  return found
}

export const find = (tree: ControlRecord, formFieldPath: string): ControlRecord | undefined =>
  liveRecords(tree).find(record => record.formFieldPath === formFieldPath)

/** The instances of one control at one place. */
export const getBrothers = (tree: ControlRecord, formFieldPath: string): ControlRecord[] => liveRecords(tree).filter(isBrotherOf(formFieldPath))

function isBrotherOf(formFieldPath: string): (record: ControlRecord) => boolean {
  const place = brotherPrefix(formFieldPath)
  return ({ formFieldPath: other }) => other.startsWith(place) && brotherPrefix(other) === place
}

type Change = (record: ControlRecord) => ControlRecord

function updateWhere(tree: ControlRecord, isMeant: (record: ControlRecord) => boolean, change: Change): ControlRecord {
  let updated = tree
  tree.children?.forEach((child, position) => {
    if (!isLive(child)) return
    const next = isMeant(child) ? change(child) : updateWhere(child, isMeant, change)
    if (next !== child) updated = updated.set('children', updated.children?.set(position, next))
  })
  return updated
}

/** Changes the record at a path. A tree without such a record comes back as it is. */
export const update = (tree: ControlRecord, formFieldPath: string, change: Change): ControlRecord =>
  updateWhere(tree, record => record.formFieldPath === formFieldPath, change)

/** Changes every instance of the control at that place. */
export const updateBrothers = (tree: ControlRecord, formFieldPath: string, change: Change): ControlRecord =>
  updateWhere(tree, isBrotherOf(formFieldPath), change)

/**
 * Takes an instance away. It stays in the tree, unseen, so that its number is not given again
 * and what was saved of it is voided.
 */
export const remove = (tree: ControlRecord, formFieldPath: string): ControlRecord => update(tree, formFieldPath, removed)

const voided = (record: ControlRecord): ControlRecord => record.merge({ voided: true, children: record.children?.map(voided) })

/** Sections have no observation that could tell of their removal, so each control inside is removed. */
function removed(record: ControlRecord): ControlRecord {
  const hasObservation = record.control?.type !== 'section' && record.control?.type !== 'table'
  return voided(record).merge({ active: false, children: record.children?.map(hasObservation ? voided : removed) })
}

/** Adds an empty instance beside the one at a path, numbered after all that were ever there. */
export function add(tree: ControlRecord, formFieldPath: string): ControlRecord {
  const instancesIn = ({ children }: ControlRecord) => children?.toArray().filter(isBrotherOf(formFieldPath)) ?? []
  const isParent = (record: ControlRecord) => instancesIn(record).length > 0
  const grow = (parent: ControlRecord) => {
    const instances = instancesIn(parent)
    const [template] = latestOfEach(instances.filter(isLive))
    const number = 1 + Math.max(...instances.map(instance => instanceNumber(instance.formFieldPath)))
    return template ? parent.set('children', parent.children?.push(copy(template, `${brotherPrefix(formFieldPath)}-${number}`))) : parent
  }
  return isParent(tree) ? grow(tree) : updateWhere(tree, isParent, grow)
}

/** The instance with the highest number of each control and place among the given ones. */
export function latestOfEach(records: Iterable<ControlRecord>): ControlRecord[] {
  const latest = new Map<string, ControlRecord>()
  for (const record of records) {
    const place = brotherPrefix(record.formFieldPath)
    const known = latest.get(place)
    if (!known || instanceNumber(record.formFieldPath) > instanceNumber(known.formFieldPath)) latest.set(place, record)
  }
  return [...latest.values()]
}

/** One empty instance of each control inside, numbered as the latest one that the template holds. */
function copy(template: ControlRecord, formFieldPath: string): ControlRecord {
  const inside = template.children && List(latestOfEach(template.children.filter(isLive)))
  return template.merge({
    formFieldPath,
    value: {},
    added: true,
    edited: false,
    dataSource: template.dataSource && emptied(template.dataSource, formFieldPath),
    children: inside?.map(child => copy(child, getUpdatedFormFieldPath(child.formFieldPath, formFieldPath))),
  })
}

/** What an added instance starts from: the data of its template without anything that was saved. */
const emptied = (item: Obs | ObsList, formFieldPath: string): Obs | ObsList =>
  'obsList' in item
    ? { ...item, formFieldPath, obsList: [], obs: item.obs && { ...item.obs, formFieldPath } }
    : { ...item, formFieldPath, uuid: undefined, groupMembers: undefined }
