/** The entry for form builders. No page of the app loads anything of this folder. */
import '../components/controls'
import './designer.css'
import type { FormServices } from '../contracts'
import { publishFormControls } from '../publishFormControls'
import { componentStore } from '../registry'
import { Draggable } from './canvas/Draggable'
import { DescriptorParser } from './definitions/DescriptorParser'
import { IDGenerator } from './definitions/IDGenerator'
import { TranslationKeyGenerator } from './definitions/TranslationKeyGenerator'
import { descriptors } from './descriptors'
import * as views from './views'

for (const [key, descriptor] of Object.entries(descriptors)) componentStore.registerDesignerComponent(key, descriptor)

/** Publishes the library with the designer's members, and gives previews and selects their way to the server. */
export function publishDesigner(services: FormServices): void {
  publishFormControls(services, { ...views, DescriptorParser, Draggable, IDGenerator, TranslationKeyGenerator })
}

export { AutoComplete } from '../components/selects/AutoComplete'
export type { Grid } from './canvas/GridDesigner'
export type * from './contracts'
export { WithoutConcept } from './controls/ObsControlDesigner'
export type { ServerConcept } from './definitions/Concept'
export { defaultsOf } from './definitions/Metadata'
export { descriptorOf, propertiesOf } from './definitions/registered'
export * from './views'
export { componentStore as ComponentStore, DescriptorParser, Draggable, IDGenerator, TranslationKeyGenerator }
