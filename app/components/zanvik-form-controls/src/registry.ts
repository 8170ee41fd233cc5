import type { ComponentType, ReactNode } from 'react'
import type { ControlDefinition } from './contracts'

/**
 * Every kind of control by control type, concept datatype, complex handler or display type, whatever the case of the
 * letters.
 */
class ComponentStore {
  private readonly componentList = new Map<string, unknown>()
  /** What a form builder needs to know of each kind. */
  private readonly designerComponentList = new Map<string, object>()

  registerComponent(type: string, component: (props: never) => ReactNode): void {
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

  registerDesignerComponent(type: string, descriptor: object): void {
    this.designerComponentList.set(type.toLowerCase(), descriptor)
  }

  getDesignerComponent(type: string): object | undefined {
    return this.designerComponentList.get(type.toLowerCase())
  }

  deRegisterDesignerComponent(type: string): void {
    this.designerComponentList.delete(type.toLowerCase())
  }

  getAllDesignerComponents(): Readonly<Record<string, object>> {
    return Object.fromEntries(this.designerComponentList)
  }
}

/** Translates between what a control stores and what a form's scripts read and write. */
export interface ValueMapper {
  getValue(control: ControlDefinition, value: unknown): unknown
  setValue(control: ControlDefinition, value: unknown): unknown
}

/** Value mappers by the exact datatype of a concept. */
class ValueMapperStore {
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
