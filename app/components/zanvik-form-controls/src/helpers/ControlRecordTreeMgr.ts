import { List } from 'immutable'
import type { ControlRecord } from './ControlRecord'
import { brotherPrefix, getUpdatedFormFieldPath, instanceNumber } from './formNamespace'
import type { Obs, ObsList } from './Obs'

/** Every record that was not removed, each before those inside it. The root is none of them. */
export function liveRecords(tree: ControlRecord, found: ControlRecord[] = []): ControlRecord[] {
  tree.children?.forEach(child => {
    if (child.voided) return
    found.push(child)
    liveRecords(child, found)
  })
  return found
}

export const find = (tree: ControlRecord, formFieldPath: string): ControlRecord | undefined =>
  liveRecords(tree).find(record => record.formFieldPath === formFieldPath)

/** The instances of one control at one place. */
export const getBrothers = (tree: ControlRecord, formFieldPath: string): ControlRecord[] =>
  liveRecords(tree).filter(record => brotherPrefix(record.formFieldPath) === brotherPrefix(formFieldPath))

type Change = (record: ControlRecord) => ControlRecord

function updateWhere(tree: ControlRecord, isMeant: (formFieldPath: string) => boolean, change: Change): ControlRecord {
  if (tree.voided || !tree.children) return tree
  const next = (child: ControlRecord) => (!child.voided && isMeant(child.formFieldPath) ? change(child) : updateWhere(child, isMeant, change))
  return tree.set('children', tree.children.map(next))
}

/** Changes the record at a path. A tree without such a record comes back as it is. */
export const update = (tree: ControlRecord, formFieldPath: string, change: Change): ControlRecord => updateWhere(tree, path => path === formFieldPath, change)

/** Changes every instance of the control at that place. */
export function updateBrothers(tree: ControlRecord, formFieldPath: string, change: Change): ControlRecord {
  const place = brotherPrefix(formFieldPath)
  return updateWhere(tree, path => path.startsWith(place) && brotherPrefix(path) === place, change)
}

/**
 * Takes an instance away. It stays in the tree, unseen, so that its number is not given again
 * and what was saved of it is voided.
 */
export const remove = (tree: ControlRecord, formFieldPath: string): ControlRecord => update(tree, formFieldPath, removed)

const voided = (record: ControlRecord): ControlRecord => record.merge({ voided: true, children: record.children?.map(voided) })

/** Sections have no observation that could tell of their removal, so each control inside is removed. */
function removed(record: ControlRecord): ControlRecord {
  const isSaved = record.control?.type !== 'section' && record.control?.type !== 'table'
  return voided(record).merge({ active: false, children: record.children?.map(isSaved ? voided : removed) })
}

/** Adds an empty instance beside the one at a path, numbered after all that were ever there. */
export function add(tree: ControlRecord, formFieldPath: string): ControlRecord {
  const { children } = tree
  if (tree.voided || !children) return tree
  const place = brotherPrefix(formFieldPath)
  const instances = children.toArray().filter(child => brotherPrefix(child.formFieldPath) === place)
  const [template] = latestOfEach(instances.filter(instance => !instance.voided))
  if (!template)
    return tree.set(
      'children',
      children.map(child => add(child, formFieldPath)),
    )
  const number = 1 + Math.max(...instances.map(instance => instanceNumber(instance.formFieldPath)))
  return tree.set('children', children.push(copy(template, `${place}-${number}`)))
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
  const inside = template.children && List(latestOfEach(template.children.filter(child => !child.voided)))
  return template.merge({
    formFieldPath,
    value: {},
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
