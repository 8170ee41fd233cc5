/** What components get on pages that are not ours, and what those that such a page registers are given. */

import type { ListSettings } from '../components/controls/answers/ServerList'
import type { Answer, ControlDefinition, ControlProperties, FormError, MessageType, ValueRecord } from '../contracts'
import type { ControlRecord } from '../helpers/ControlRecord'

type Report<Value> = (
  formFieldPath: string,
  value: Value,
  errors?: readonly FormError[],
  onActionDone?: () => void,
) => void

/** Of a control by its type, as a form lays it out. */
export interface ChildProps {
  readonly metadata: ControlDefinition
  readonly formFieldPath?: string
  readonly value?: ValueRecord
  readonly enabled?: boolean
  readonly hidden?: boolean
  readonly showAddMore?: boolean
  readonly showRemove?: boolean
  /** The instances inside this one. */
  readonly children?: Iterable<ControlRecord>
  readonly collapse?: boolean
  readonly formName?: string
  readonly formVersion?: string
  readonly patientUuid?: string
  readonly validate?: boolean
  readonly validateForm?: boolean
  readonly onValueChanged?: Report<ValueRecord>
  readonly onControlAdd?: (formFieldPath: string, isNotificationShown?: boolean) => void
  readonly onControlRemove?: (formFieldPath: string) => void
  readonly onEventTrigger?: (formFieldPath: string, eventName: string) => void
  readonly showNotification?: (message: string, type: MessageType) => void
}

/** Of the control of a datatype or of a complex handler. */
export interface DatatypeProps
  extends ListSettings,
    Pick<ControlDefinition, 'hiNormal' | 'lowNormal' | 'hiAbsolute' | 'lowAbsolute'>,
    Pick<
      ChildProps,
      | 'enabled'
      | 'hidden'
      | 'formFieldPath'
      | 'patientUuid'
      | 'validate'
      | 'validateForm'
      | 'onControlAdd'
      | 'showNotification'
    > {
  readonly value?: unknown
  readonly properties?: Partial<ControlProperties>
  readonly options?: readonly Answer[]
  /** Names of the checks to run. */
  readonly validations?: readonly string[]
  readonly addMore?: boolean
  readonly conceptClass?: string
  readonly conceptHandler?: string
  /** @param calledOnMount The value is told as it was given, by a control that has just come into view. */
  readonly onChange?: (value: unknown, errors?: readonly FormError[], calledOnMount?: boolean) => void
}

/** One answer as it is shown: a coded one is known by its uuid, a yes or no by what it stores. */
export interface ShownOption {
  readonly name: string
  readonly value: unknown
}

/** Of what shows the answers of a control, found by its display type. */
export interface DisplayProps
  extends Pick<DatatypeProps, 'enabled' | 'formFieldPath' | 'validate' | 'validateForm' | 'validations'> {
  readonly options: readonly ShownOption[]
  readonly value?: ShownOption | readonly ShownOption[]
  readonly multiSelect?: boolean
  readonly asynchronous?: false
  readonly labelKey?: string
  readonly valueKey?: string
  readonly onValueChange: (
    value: ShownOption | readonly ShownOption[] | null | undefined,
    errors?: readonly FormError[],
  ) => void
}
