import { type ComponentType, useEffect, useRef } from 'react'
import { useForm } from '../components/formContext'
import type { Collapse } from '../contracts'
import { adaptComponents, componentStore, type Place } from '../registry'
import type { HostForm } from './HostContainer'
import { asChildProps, asDatatypeProps, asDisplayProps } from './mapping'

type Mapping = (props: never, form: HostForm) => object

const mappings: Readonly<Record<Place, Mapping>> = {
  control: asChildProps,
  value: asDatatypeProps,
  choice: asDisplayProps,
}

/** The library's own components by the key that they are registered under, each with what a form draws in its place. */
const own = new Map<string, { readonly published: unknown; readonly inner: unknown }>()

export const setOwn = (key: string, published: unknown, inner: unknown) =>
  void own.set(key.toLowerCase(), { published, inner })

const isOwn = (key: string, component: unknown) => own.get(key)?.published === component

/** A section hears once how it has to stand. Said again with each drawing, it would undo what the person has opened. */
function useNewCollapse(props: { readonly collapse?: Collapse }) {
  const { collapse } = props
  const heard = useRef<Collapse>(undefined)
  useEffect(() => {
    heard.current = collapse
  }, [collapse])
  return heard.current === collapse ? { ...props, collapse: undefined } : props
}

const wrapped = new WeakMap<object, Map<Place, ComponentType>>()

/** The same one every time, or what the person has opened in it would be lost with each drawing. */
function wrap(component: object, place: Place): ComponentType {
  const known = wrapped.get(component) ?? new Map<Place, ComponentType>()
  wrapped.set(component, known)
  const Component = component as ComponentType<object>
  const map = mappings[place]
  const Wrapper =
    known.get(place) ?? (props => <Component {...map(useNewCollapse(props) as never, useForm() as HostForm)} />)
  known.set(place, Wrapper)
  return Wrapper
}

/** From now on forms draw components of a host, which get the published properties, between their own. */
export const admitOthers = () =>
  adaptComponents(
    (component, place, key) => (isOwn(key, component) ? own.get(key)?.inner : wrap(component as object, place)),
    key => {
      const component = componentStore.getRegisteredComponent(key)
      return component !== undefined && !isOwn(key, component)
    },
  )
