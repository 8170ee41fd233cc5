import type { ComponentType } from 'react'
import type { ControlDefinition } from './contracts'

/** One for a page, however often the library is loaded. */
function ofPage<T>(name: string, make: () => T): T {
  const page = globalThis as unknown as Record<string, T | undefined>
  page[name] ??= make()
  return page[name]
}

/**
 * Every kind of control by control type, concept datatype, complex handler or display type, whatever the case of the
 * letters.
 */
class ComponentStore {
  private readonly componentList = new Map<string, unknown>()
  /** What a form builder needs to know of each kind. */
  private readonly designerComponentList = new Map<string, object>()

  registerComponent(type: string, component: object): void {
    this.componentList.set(type.toLowerCase(), component)
  }

  getRegisteredComponent(type: string | undefined): unknown {
    return this.componentList.get(type?.toLowerCase() ?? '')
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

export const componentStore = ofPage('componentStore', () => new ComponentStore())
export const valueMapperStore = ofPage('valueMapperStore', () => new ValueMapperStore())

/**
 * Where in a form a component stands, and so what it is given: `ControlProps`, `ValueControlProps` or
 * `PresentationProps`.
 */
export type Place = 'control' | 'value' | 'choice'

type Adapter = (component: unknown, place: Place, key: string) => unknown

/** On the app's own pages the library's components are the only ones, and registered as they are. */
let adapt: Adapter = component => component

let isOthers: ((key: string) => boolean) | undefined

/**
 * For pages where components are registered that take the published properties.
 * @param isOfPage Whether the component of a key, in small letters, is the page's own.
 */
export function adaptComponents(adapter: Adapter, isOfPage: (key: string) => boolean): void {
  adapt = adapter
  isOthers = isOfPage
}

/** Whether some of these controls are the page's own. What such a one finds is known only once it is drawn. */
export const holdPagesOwn = (controls: readonly ControlDefinition[] | undefined): boolean =>
  isOthers !== undefined &&
  Boolean(
    controls?.some(
      ({ type, concept, controls: inside }) =>
        [type, concept?.datatype, concept?.conceptHandler].some(key => key && isOthers?.(key.toLowerCase())) ||
        holdPagesOwn(inside),
    ),
  )

/** The component that a form shows for a key. The caller names the properties that go with the place. */
export function componentFor<Props>(place: Place, key: string | undefined): ComponentType<Props> | undefined {
  const component = componentStore.getRegisteredComponent(key)
  return component && key ? (adapt(component, place, key.toLowerCase()) as ComponentType<Props>) : undefined
}
