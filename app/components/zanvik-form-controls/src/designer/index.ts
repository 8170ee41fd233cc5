/** What a form builder works with. No page of the app loads anything of this folder. */
import './designer.css'
import { componentStore } from '../registry'
import { Draggable } from './canvas/Draggable'
import { DescriptorParser } from './definitions/DescriptorParser'
import { IDGenerator } from './definitions/IDGenerator'
import { TranslationKeyGenerator } from './definitions/TranslationKeyGenerator'
import { descriptors } from './descriptors'
import * as views from './views'

export function registerDescriptors(): void {
  for (const [key, descriptor] of Object.entries(descriptors)) componentStore.registerDesignerComponent(key, descriptor)
}

export const designer = { ...views, DescriptorParser, Draggable, IDGenerator, TranslationKeyGenerator }
