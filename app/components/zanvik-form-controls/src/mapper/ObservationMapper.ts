/*
 * Picks the mapper that fits a control and collects what a tree of records has to save. The
 * collecting works from the leaves up: the observations below a child are gathered first and then
 * handed to that child's mapper.
 */
import type { ControlDefinition, FormObservation } from '../contracts'
import type { ControlRecord } from '../helpers/ControlRecord'
import { takesSeveral } from '../helpers/kinds'
import type { Mapper } from './Mapper'
import { ObsGroupMapper } from './ObsGroupMapper'
import { ObsListMapper } from './ObsListMapper'
import { ObsMapper } from './ObsMapper'
import { SectionMapper } from './SectionMapper'

const mappers: Readonly<Record<string, Mapper>> = {
  obsGroupControl: ObsGroupMapper,
  section: SectionMapper,
  table: SectionMapper,
}

export function getMapper(control: ControlDefinition): Mapper {
  const mapper = control.type === 'obsControl' && takesSeveral(control) ? ObsListMapper : mappers[control.type]
  // Types without an entry, and an obsControl that takes a single value, end here.
  return mapper ?? ObsMapper
}

/** The observations of everything below a record, in the order of the form. */
export const observationsBelow = (record: ControlRecord): FormObservation[] =>
  (record.children ?? []).flatMap(child => {
    const { control, dataSource } = child
    return control && dataSource ? getMapper(control).getData(child, dataSource, observationsBelow(child)) : []
  })
