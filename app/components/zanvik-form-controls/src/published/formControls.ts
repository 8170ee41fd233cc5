/*
 * Registers the library's own components and descriptors, then puts one object with all published
 * members on the page.
 */
import { designer, registerDescriptors } from '../designer'
import { BooleanValueMapper, CodedValueMapper } from '../mapper/valueMappers'
import { componentStore } from '../registry'
import { Container } from './Container'
import { controls, registerOwn } from './members'

/**
 * Later entries win over members of the same name from the spreads.
 */
const members = {
  ...controls,
  ...designer,
  Container,
  ComponentStore: componentStore,
  BooleanValueMapper,
  CodedValueMapper,
}

/** What a page finds under `FormControls`. */
export type FormControls = typeof members

export function publishFormControls(): void {
  registerOwn()
  registerDescriptors()
  Object.assign(globalThis, { FormControls: members })
}
