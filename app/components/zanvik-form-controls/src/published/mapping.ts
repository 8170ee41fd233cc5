/**
 * Where the library's own properties and the published ones meet. Inside, a control gets its definition and its instance;
 * outside, each of their parts by a name of its own.
 */
import type { ControlProps, ValueControlProps } from '../components/controlProps'
import type { PresentationProps } from '../components/controls/answers/presentation'
import type { Answer, Concept, ControlDefinition } from '../contracts'
import { answersOf } from '../helpers/answers'
import { ControlRecord } from '../helpers/ControlRecord'
import { asObservation } from '../helpers/fieldTypes'
import { withLimits } from '../helpers/limits'
import { getValidations } from '../helpers/Validator'
import type { HostForm } from './HostContainer'
import type { ChildProps, DatatypeProps, DisplayProps, ShownOption } from './properties'

/**
 * Checks can be switched on by the control and by its concept, so both sets of properties are
 * read.
 */
const validationsOf = ({ properties, concept }: ControlDefinition) => getValidations(properties, concept?.properties)

/** A removed instance stays in the tree only to be reported: whoever lays members out must not show it. */
const withoutRemoved = (records: ControlRecord['children']): ControlRecord['children'] =>
  records?.filter(({ active }) => active).map(record => record.set('children', withoutRemoved(record.children)))

/**
 * Hands a control's definition and instance to a host component as separate parts, and ties its
 * callbacks to the form.
 */
export function asChildProps({ metadata, record, ...props }: ControlProps, form: HostForm): ChildProps {
  /** Its script runs with the change itself. */
  let changed: string | undefined
  return {
    ...form.shared,
    metadata,
    formFieldPath: record.key,
    value: record.value,
    enabled: props.enabled,
    hidden: record.hidden,
    showAddMore: props.showAddMore,
    showRemove: props.showRemove,
    children: withoutRemoved(record.children),
    collapse: props.collapse?.collapsed,
    validate: true,
    onValueChanged(key, value, errors, onActionDone) {
      // The third argument is given even without errors, since its presence tells the form that a
      // component reports the change.
      form.onValueChanged(key, value, { errors })
      // Holds the key during the callback. The change has run the script already, so a trigger
      // from there would run it twice; afterwards the key is released.
      changed = key
      onActionDone?.()
      changed = undefined
    },
    onControlAdd: form.onControlAdd,
    onControlRemove: form.onControlRemove,
    // Just the control being changed is held back, whatever the event is called; triggers for
    // other keys still go through.
    onEventTrigger: (key, eventName) => key !== changed && form.onEventTrigger(key, eventName),
    showNotification: form.showNotification,
  }
}

export function asDatatypeProps(
  { metadata, record, value, enabled, onChange }: ValueControlProps,
  form: HostForm,
): DatatypeProps {
  const { properties, concept, hiNormal, lowNormal, hiAbsolute, lowAbsolute } = metadata
  const { patientUuid, validateForm } = form.shared
  return {
    ...{ value, enabled, properties, hiNormal, lowNormal, hiAbsolute, lowAbsolute, patientUuid, validateForm },
    hidden: record.hidden,
    options: answersOf(metadata),
    formFieldPath: record.key,
    validate: true,
    validations: validationsOf(metadata),
    addMore: properties.addMore ? true : undefined,
    conceptClass: concept?.conceptClass,
    conceptHandler: concept?.conceptHandler,
    onControlAdd: form.onControlAdd,
    showNotification: form.showNotification,
    // An empty list and a missing one differ: withTold takes the list as told, and without one
    // keeps the old errors only if the value is the same.
    onChange: (told, errors) => onChange(told, { errors }),
  }
}

export function asDisplayProps(
  { options, chosen, multiSelect, enabled, record, onValueChange }: PresentationProps<Answer>,
  form: HostForm,
): DisplayProps {
  // An answer without a uuid is known by its value. The order matches that of the options, as the
  // two lists are matched by position below.
  const shown = options.map(({ label, value }) => ({ name: label, value: value.uuid ?? value.value }))
  // Options are found by identity; a chosen one that is not on offer has no position and is left
  // out.
  const held = chosen.flatMap(option => shown[options.indexOf(option)] ?? [])
  // Matched by value alone, so a copy of the pair will do. Of two equal values the first counts,
  // and an unknown one is dropped.
  const optionOf = ({ value }: ShownOption) => options[shown.findIndex(option => option.value === value)] ?? []
  return {
    ...{ multiSelect, enabled, labelKey: 'name', valueKey: 'value', asynchronous: false, validate: true },
    options: shown,
    value: multiSelect ? held : held[0],
    formFieldPath: record?.key,
    validateForm: form.shared.validateForm,
    validations: record?.control && validationsOf(record.control),
    // One pair, a list or nothing all become a list; null and undefined give an empty one.
    onValueChange: (value, errors) => onValueChange([value ?? []].flat().flatMap(optionOf), { errors }),
  }
}

/** The instance that the properties of a control describe. */
export function recordOfChild({ metadata, formFieldPath = `/${metadata.id}-0`, ...given }: ChildProps): ControlRecord {
  // Without a path, control 7 gets /7-0. Whatever else is left out makes the instance enabled,
  // visible and without a value.
  return new ControlRecord({
    control: asObservation({ ...metadata, properties: metadata.properties ?? {} }),
    formFieldPath,
    key: formFieldPath,
    value: given.value ?? {},
    enabled: given.enabled ?? true,
    hidden: given.hidden ?? false,
    showAddMore: Boolean(metadata.properties?.addMore),
    children: given.children && [...given.children],
  })
}

/** The same for the control of one datatype or handler, which is all that its `concept` tells. */
export function recordOfValue(given: DatatypeProps, concept: Concept) {
  const { validations = [], formFieldPath = '-0', hiNormal, lowNormal, hiAbsolute, lowAbsolute, options } = given
  // The two names that begin with allow mean the opposite as a check: allowDecimal among the
  // validations forbids decimals, so the property of that name becomes false.
  const isOn = (check: string) => validations.includes(check)
  // The order of the spreads decides. What validations and addMore say wins over the given
  // properties, and the concept's own class and handler win over the separate ones, but its
  // properties are replaced. With validations of just mandatory, the result is mandatory and
  // allows both future dates and decimals.
  const metadata: ControlDefinition = withLimits({
    ...{ id: '', type: 'obsControl', hiNormal, lowNormal, hiAbsolute, lowAbsolute, options },
    properties: {
      location: { row: 0, column: 0 },
      ...given.properties,
      addMore: given.addMore,
      mandatory: isOn('mandatory'),
      allowFutureDates: !isOn('allowFutureDates'),
    },
    concept: {
      conceptClass: given.conceptClass,
      conceptHandler: given.conceptHandler,
      ...concept,
      properties: { allowDecimal: !isOn('allowDecimal') },
    },
  })
  // The bare value is wrapped, because a record keeps it beside its comment and interpretation.
  const record = new ControlRecord({
    control: metadata,
    formFieldPath,
    key: formFieldPath,
    value: { value: given.value },
    enabled: given.enabled ?? true,
    hidden: given.hidden ?? false,
    showAddMore: Boolean(given.addMore),
  })
  return { record, metadata }
}
