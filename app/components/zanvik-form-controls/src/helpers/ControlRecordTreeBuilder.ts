import type { ControlDefinition, FormDefinition, FormObservation } from '../contracts'
import { getMapper } from '../mapper/ObservationMapper'
import { ControlRecord } from './ControlRecord'
import { isAnyAncestorOrControlHasAddMore, takeKey } from './formNamespace'
import { type Obs, type ObsList, type Place, parseObs } from './Obs'

interface Layer extends Place {
  /** An instance around it was removed. */
  readonly isRemoved: boolean
  /** Cells of tables offer no further instances. */
  readonly repeats: boolean
  /** Of the whole form, so far. */
  readonly keys: Set<string>
}

/**
 * The tree of a form as it is opened: one record for each saved instance of a control, and one for a control without
 * any.
 */
export function build(form: FormDefinition, observations: readonly FormObservation[]): ControlRecord {
  const layer = {
    form,
    observations: observations.map(parseObs),
    parentFormFieldPath: '',
    isRemoved: false,
    repeats: true,
    keys: new Set<string>(),
  }
  return new ControlRecord({ children: getRecords(form.controls, layer) })
}

const getRecords = (controls: readonly ControlDefinition[], layer: Layer): ControlRecord[] =>
  controls.flatMap(control => getItems(control, layer).map(item => getRecord(control, item, layer)))

/** A control of which only removed instances were kept starts with an empty one again: else nobody could fill it in. */
function getItems(control: ControlDefinition, layer: Layer): readonly (Obs | ObsList)[] {
  const mapper = getMapper(control)
  const items = mapper.getInitialObject(layer, control)
  if (layer.isRemoved || !items.every(wasRemoved)) return items
  const empty = mapper.getInitialObject({ ...layer, observations: [] }, control)
  return [...empty.filter(({ formFieldPath }) => !items.some(item => item.formFieldPath === formFieldPath)), ...items]
}

function getRecord(control: ControlDefinition, item: Obs | ObsList, layer: Layer): ControlRecord {
  const mapper = getMapper(control)
  const isRemoved = layer.isRemoved || wasRemoved(item)
  const below = (): Layer => ({
    form: layer.form,
    observations: mapper.getChildren(item),
    parentFormFieldPath: isAnyAncestorOrControlHasAddMore(control, layer.parentFormFieldPath) ? item.formFieldPath : '',
    isRemoved,
    repeats: layer.repeats && control.type !== 'table',
    keys: layer.keys,
  })
  return new ControlRecord({
    control,
    formFieldPath: item.formFieldPath,
    key: takeKey(item.formFieldPath, isRemoved ? new Set() : layer.keys),
    value: mapper.getValue(item),
    active: !item.inactive,
    voided: isRemoved,
    showAddMore: layer.repeats && Boolean(control.properties.addMore),
    dataSource: item,
    children: control.controls && getRecords(control.controls, below()),
  })
}

/** Removed before the form was closed, and still to be reported so. */
const wasRemoved = (item: Obs | ObsList): boolean =>
  Boolean(item.inactive) && ('obsList' in item ? item.obsList.every(({ voided }) => voided) : Boolean(item.voided))
