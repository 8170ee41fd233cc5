import type { ComponentType } from 'react'
import type { ControlDefinition } from './contracts'

/** Every kind of control by control type, concept datatype, complex handler or display type, whatever the case of the letters. */
export class ComponentStore {
  private readonly componentList = new Map<string, unknown>()

  registerComponent<Props>(type: string, component: ComponentType<Props>): void {
    this.componentList.set(type.toLowerCase(), component)
  }

  /** The caller names the properties that it hands to components under this kind of key. */
  getRegisteredComponent<Props>(type: string | undefined): ComponentType<Props> | undefined {
    return this.componentList.get(type?.toLowerCase() ?? '') as ComponentType<Props> | undefined
  }

  deRegisterComponent(type: string): void {
    this.componentList.delete(type.toLowerCase())
  }

  getAllRegisteredComponents(): Readonly<Record<string, unknown>> {
    return Object.fromEntries(this.componentList)
  }
}

/** Translates between what a control stores and what a form's scripts read and write. */
export interface ValueMapper {
  getValue(control: ControlDefinition, value: unknown): unknown
  setValue(control: ControlDefinition, value: unknown): unknown
}

/** Value mappers by the exact datatype of a concept. */
export class ValueMapperStore {
  private readonly mapperList = new Map<string, ValueMapper>()

  registerValueMapper(datatype: string, mapper: ValueMapper): void {
    this.mapperList.set(datatype, mapper)
  }

  getMapper(control: ControlDefinition | undefined): ValueMapper | undefined {
    return this.mapperList.get(control?.concept?.datatype ?? '')
  }
}

export const componentStore = new ComponentStore()
export const valueMapperStore = new ValueMapperStore()
