import { createRef } from 'react'
import { model } from '../../app/common/page/model'
import {
  type Attribute,
  type Draft,
  defaultsOf,
  descriptorOf,
  FormControls,
  type ServerConcept,
  type Writer,
} from '../formLibrary'

const { ObsControlDesigner, ObsGroupControlDesigner } = FormControls

/** What a control of this type, datatype or handler can have among its `properties`. */
const propertiesOf = (key: string | null | undefined): readonly Attribute[] =>
  descriptorOf(key)?.metadata.attributes.find(({ name }) => name === 'properties')?.attributes ?? []

const kindsOf = ({ concept }: Draft) => [concept?.datatype, concept?.conceptHandler]

/** Those of its type, its datatype and its handler; the later of two with one name counts. */
function attributesOf(draft: Draft): Attribute[] {
  const byName = new Map([draft.type, ...kindsOf(draft)].flatMap(propertiesOf).map(one => [one.name, one]))
  return [...byName.values()].filter(({ name }) => !draft.unsupportedProperties?.includes(name))
}

/** A question starts with the defaults of its kind, and keeps them where they can't be changed. */
function withDefaults(draft: Draft): Draft {
  const defaults = kindsOf(draft).map(kind => defaultsOf(kind).properties)
  const fixed = attributesOf(draft).flatMap(({ name, disabled, defaultValue }) =>
    disabled ? [[name, defaultValue]] : [],
  )
  return { ...draft, properties: Object.assign({}, ...defaults, draft.properties, Object.fromEntries(fixed)) }
}

/** What the builder changes of one control. Captions and members are in its view, until that is asked to write. */
export class PlacedControl {
  readonly view = createRef<Writer>()
  /** Counts up when the view must be shown anew: it reads its caption, members and list once. */
  showing = 0

  /** @param isMember It belongs to a concept set, which decides its concept and its place. */
  constructor(
    public metadata: Draft,
    readonly isMember: boolean,
  ) {
    model(this, { view: false })
  }

  get attributes(): readonly Attribute[] {
    return attributesOf(this.metadata)
  }

  /** With everything done since it was placed. */
  current(): Draft {
    return this.view.current?.getJsonDefinition(true) ?? this.metadata
  }

  setProperty(name: string, value: unknown): void {
    this.metadata = { ...this.metadata, properties: { ...this.metadata.properties, [name]: value } }
    if (name === 'URL') this.showAnew({ ...this.current(), properties: this.metadata.properties })
  }

  setScript(onValueChange: string): void {
    this.metadata = { ...this.metadata, events: { ...this.metadata.events, onValueChange } }
    this.setProperty('controlEvent', onValueChange !== '')
  }

  bind(concept: ServerConcept, idGenerator: InstanceType<typeof FormControls.IDGenerator>): void {
    this.showAnew(
      this.metadata.type === 'obsGroupControl'
        ? ObsGroupControlDesigner.injectConceptToMetadata(this.metadata, concept, idGenerator)
        : withDefaults(ObsControlDesigner.injectConceptToMetadata(this.metadata, concept)),
    )
  }

  private showAnew(metadata: Draft): void {
    this.metadata = metadata
    this.showing++
  }
}
