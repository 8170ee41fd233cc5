/** All that the sandbox's pages use of the form library: the names that its scripts publish. Types are no part of them. */
import type { FormDefinition, FormObservation } from '../app/components/zanvik-form-controls/src'
import type { Descriptor, Draft } from '../app/components/zanvik-form-controls/src/designer/contracts'
import type { FormControls as Members } from '../app/components/zanvik-form-controls/src/published/formControls'
import type * as functions from '../app/components/zanvik-form-controls/src/published/formRenderer'

type PageFunctions = Pick<typeof functions, 'renderWithControls' | 'unMountForm'>

const page = globalThis as unknown as PageFunctions & { readonly FormControls: Members }

export const { renderWithControls, unMountForm, FormControls } = page

/** What the library says of a control type, datatype or handler. */
export const descriptorOf = (key: string | null | undefined): Descriptor<never> | undefined =>
  key ? (FormControls.ComponentStore.getDesignerComponent(key) as Descriptor<never> | undefined) : undefined

/** The definition that a new control of this type, datatype or handler starts with. */
export function defaultsOf(key: string | null | undefined): Partial<Draft> {
  const descriptor = descriptorOf(key)
  return descriptor ? new FormControls.DescriptorParser(descriptor).metadata() : {}
}

export type { Grid } from '../app/components/zanvik-form-controls/src/designer/canvas/GridDesigner'
export type * from '../app/components/zanvik-form-controls/src/designer/contracts'
export type { ServerConcept } from '../app/components/zanvik-form-controls/src/designer/definitions/Concept'
export type { FormDefinition, FormObservation }
