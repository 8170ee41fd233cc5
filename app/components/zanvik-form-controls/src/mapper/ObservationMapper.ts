import type { ControlDefinition, FormObservation, ValueRecord } from '../contracts'
import type { ControlRecord } from '../helpers/ControlRecord'
import type { Obs, ObsList, Place } from '../helpers/Obs'
import { ObsGroupMapper } from './ObsGroupMapper'
import { ObsListMapper } from './ObsListMapper'
import { ObsMapper } from './ObsMapper'
import { SectionMapper } from './SectionMapper'

/** Stands between one kind of control and the observations behind it. */
export interface Mapper<Item extends Obs | ObsList = Obs | ObsList> {
  /** What stands behind each instance of a control; never empty. */
  getInitialObject(place: Place, control: ControlDefinition): readonly Item[]
  getValue(item: Item): ValueRecord
  /** Where the controls inside an instance look for their observations. */
  getChildren(item: Item): readonly Obs[]
  /** `members` are the observations of the controls inside the instance. */
  getData(record: ControlRecord, item: Item, members: readonly FormObservation[]): readonly FormObservation[]
}

const mappers: Readonly<Record<string, Mapper>> = {
  obsGroupControl: ObsGroupMapper,
  section: SectionMapper,
  table: SectionMapper,
}

export function getMapper({ type, properties }: ControlDefinition): Mapper {
  const mapper = type === 'obsControl' && properties.multiSelect ? ObsListMapper : mappers[type]
  return mapper ?? ObsMapper
}

/** The observations of everything below a record, in the order of the form. */
export const observationsBelow = (record: ControlRecord): FormObservation[] =>
  (record.children?.toArray() ?? []).flatMap(child => {
    const { control, dataSource } = child
    return control && dataSource ? getMapper(control).getData(child, dataSource, observationsBelow(child)) : []
  })
