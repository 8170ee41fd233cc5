import { createAtom } from 'mobx'
import type { Concept } from '../../domain/conceptMapper'
import { type ConceptSettings, isOn, NO_SETTINGS } from '../concepts/conceptSetUi'
import { labelOf } from './nodeState'
import type { PreviousValue } from './treeNode'

/** What decides whether a node is drawn, with the first values. A group watches only this of its members. */
const PLACE = { hidden: false, voided: false, hide: false }
const CONTENT = {
  disabled: false,
  error: undefined,
  held: undefined,
  comment: null,
  showComment: false,
  erroneousValue: null,
  markedAsNonCoded: false,
  previous: undefined,
}
const FIRST_VALUES = { ...PLACE, ...CONTENT }

/**
 * What all kinds of node know of their concept, and their observed fields. A form has thousands of these, so they are
 * set up once for the class and not for each node: a kind that uses one must `declare` it, or it would hide it.
 */
export abstract class ConceptNode {
  /** Not drawn among the members of its parent: another node stands for it, or it was removed. */
  declare hidden: boolean
  declare voided: boolean
  /** These three are for rules to set; `error` is the rule's message. */
  declare disabled: boolean
  declare hide: boolean
  declare error: string | undefined
  /** The newest first, once somebody has asked for them. */
  declare previous: readonly PreviousValue[] | undefined
  readonly label: string
  private readonly observed: Record<string, unknown> = { ...FIRST_VALUES }
  private readonly placeAtom = createAtom('place')
  private readonly contentAtom = createAtom('content')

  static {
    for (const name of Object.keys(FIRST_VALUES)) {
      const atom = name in PLACE ? 'placeAtom' : 'contentAtom'
      Object.defineProperty(ConceptNode.prototype, name, {
        get(this: ConceptNode) {
          this[atom].reportObserved()
          return this.observed[name]
        },
        set(this: ConceptNode, value: unknown) {
          if (Object.is(this.observed[name], value)) return
          this.observed[name] = value
          this[atom].reportChanged()
        },
      })
    }
  }

  constructor(
    readonly concept: Concept,
    readonly conceptUIConfig: ConceptSettings = NO_SETTINGS,
  ) {
    this.label = labelOf(concept)
  }

  getConceptUIConfig(): ConceptSettings {
    return this.conceptUIConfig
  }

  getDataTypeName(): Concept['dataType'] {
    return this.valueConcept.dataType
  }

  isNumeric(): boolean {
    return this.getDataTypeName() === 'Numeric'
  }

  isDecimalAllowed(): boolean {
    return Boolean(this.valueConcept.allowDecimal)
  }

  isText(): boolean {
    return this.getDataTypeName() === 'Text'
  }

  isCoded(): boolean {
    return this.getDataTypeName() === 'Coded'
  }

  _isDateTimeDataType(): boolean {
    return this.getDataTypeName() === 'Datetime'
  }

  isComputed(): boolean {
    return this.valueConcept.conceptClass === 'Computed'
  }

  isComputedAndEditable(): boolean {
    return this.concept.conceptClass === 'Computed/Editable'
  }

  isStepperControl(): boolean {
    return this.isNumeric() && isOn(this.conceptUIConfig.stepper)
  }

  isRequired(): boolean {
    return this.conceptUIConfig.required === true && !this.disabled
  }

  canAddMore(): boolean {
    return isOn(this.conceptUIConfig.allowAddMore)
  }

  /** The concept of the value itself. */
  get valueConcept(): Concept {
    return this.concept
  }
}
