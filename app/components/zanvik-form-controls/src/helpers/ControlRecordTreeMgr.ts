import type { ControlRecord } from './ControlRecord'
import { brotherPrefix, getUpdatedFormFieldPath, instanceNumber, takeKey } from './formNamespace'
import type { Obs, ObsList } from './Obs'

const isLive = ({ active, voided }: ControlRecord): boolean => active && !voided

/** Each key and each step of a script asks for them, and most branches are the same objects as before. */
const recordsBelow = new WeakMap<ControlRecord, readonly ControlRecord[]>()

/** Every record that was not removed, each before those inside it. The root is none of them. */
export function liveRecords(tree: ControlRecord): readonly ControlRecord[] {
  const known = recordsBelow.get(tree)
  if (known) return known
  const records: ControlRecord[] = []
  for (const child of tree.children ?? []) if (isLive(child)) records.push(child, ...liveRecords(child))
  recordsBelow.set(tree, records)
  return records
}

export const find = (tree: ControlRecord, key: string): ControlRecord | undefined =>
  liveRecords(tree).find(record => record.key === key)

/** The instances of one control at one place. */
export const getBrothers = (tree: ControlRecord, formFieldPath: string): ControlRecord[] =>
  liveRecords(tree).filter(isBrotherOf(formFieldPath))

function isBrotherOf(formFieldPath: string): (record: ControlRecord) => boolean {
  const place = brotherPrefix(formFieldPath)
  return ({ formFieldPath: other }) => other.startsWith(place) && brotherPrefix(other) === place
}

type Change = (record: ControlRecord) => ControlRecord

/** Makes anew only the branch that leads to the record. */
function replace(tree: ControlRecord, record: ControlRecord, next: ControlRecord): ControlRecord {
  if (tree === record) return next
  if (next === record || !liveRecords(tree).includes(record)) return tree
  const children = tree.children?.map(child => replace(child, record, next))
  return tree.set('children', children)
}

/** Changes the record of a key. A tree without such a record comes back as it is. */
export function update(tree: ControlRecord, key: string, change: Change): ControlRecord {
  const record = find(tree, key)
  return record ? replace(tree, record, change(record)) : tree
}

/** Changes every instance of the control at that place. */
export const updateBrothers = (tree: ControlRecord, formFieldPath: string, change: Change): ControlRecord =>
  getBrothers(tree, formFieldPath).reduce((updated, brother) => replace(updated, brother, change(brother)), tree)

/**
 * Takes an instance away. It stays in the tree, unseen, so that its number is not given again and what was saved of it is
 * voided.
 */
export const remove = (tree: ControlRecord, key: string): ControlRecord => update(tree, key, removed)

const voided = (record: ControlRecord): ControlRecord =>
  record.merge({ voided: true, children: record.children?.map(voided) })

/** Sections have no observation that could tell of their removal, so each control inside is removed. */
function removed(record: ControlRecord): ControlRecord {
  const hasObservation = record.control?.type !== 'section' && record.control?.type !== 'table'
  return voided(record).merge({ active: false, children: record.children?.map(hasObservation ? voided : removed) })
}

/** Adds an empty instance beside the one of a key, numbered after all that were ever there. */
export function add(tree: ControlRecord, key: string): ControlRecord {
  const beside = find(tree, key)
  const parent = [tree, ...liveRecords(tree)].find(({ children }) => children?.some(child => child === beside))
  if (!beside || !parent?.children) return tree
  const instances = parent.children.filter(isBrotherOf(beside.formFieldPath))
  const [template = beside] = latestOfEach(instances.filter(isLive))
  const number = Math.max(...instances.map(instance => instanceNumber(instance.formFieldPath))) + 1
  const keys = new Set(liveRecords(tree).map(record => record.key))
  const added = copy(template, `${brotherPrefix(beside.formFieldPath)}-${number}`, keys)
  return replace(tree, parent, parent.set('children', [...parent.children, added]))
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
function copy(template: ControlRecord, formFieldPath: string, keys: Set<string>): ControlRecord {
  const inside = template.children && latestOfEach(template.children.filter(isLive))
  return template.merge({
    formFieldPath,
    key: takeKey(formFieldPath, keys),
    value: {},
    awaited: '',
    errors: undefined,
    added: true,
    edited: false,
    dataSource: template.dataSource && emptied(template.dataSource, formFieldPath),
    children: inside?.map(child => copy(child, getUpdatedFormFieldPath(child.formFieldPath, formFieldPath), keys)),
  })
}

/** What an added instance starts from: the data of its template without anything that was saved. */
const emptied = (item: Obs | ObsList, formFieldPath: string): Obs | ObsList =>
  'obsList' in item
    ? { ...item, formFieldPath, obsList: [], obs: item.obs && { ...item.obs, formFieldPath } }
    : { ...item, formFieldPath, uuid: undefined, comment: undefined, groupMembers: undefined }
