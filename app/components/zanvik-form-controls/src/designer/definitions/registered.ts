import { componentStore } from '../../registry'
import type { Attribute, Descriptor } from '../contracts'

/** The caller names the properties that it hands to views under this kind of key. */
export const descriptorOf = <Props>(key: string | null | undefined) =>
  key ? (componentStore.getDesignerComponent(key) as Descriptor<Props> | undefined) : undefined

/** What a control of this type, datatype or handler can have among its `properties`. */
export const propertiesOf = (key: string | null | undefined): readonly Attribute[] =>
  descriptorOf(key)?.metadata.attributes.find(({ name }) => name === 'properties')?.attributes ?? []
