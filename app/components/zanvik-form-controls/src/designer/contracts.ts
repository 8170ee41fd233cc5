import type { ComponentType, MouseEvent, Ref } from 'react'
import type { ControlDefinition, ControlProperties, TranslatedText } from '../contracts'
import type { IDGenerator } from './definitions/IDGenerator'

export type Location = ControlProperties['location']

/** A caption, a column header or a free-standing label. Other fields travel with it. */
export interface LabelRecord extends TranslatedText {
  readonly id?: string
  /** Shown after the text. */
  readonly units?: string | null
}

/** A control definition while it is designed: it may have no place yet. */
export interface Draft extends Omit<ControlDefinition, 'properties' | 'controls' | 'label'> {
  readonly label?: LabelRecord
  readonly properties?: Partial<ControlProperties>
  /** A control without a concept is written as an empty entry. */
  readonly controls?: readonly (Draft | undefined)[]
  /** Properties that a builder doesn't offer for this control. */
  readonly unsupportedProperties?: readonly string[]
}

/** What every designer view offers to whoever shows it. */
export interface Writer<Written = Draft> {
  /** @param keepsUnbound A control without a concept stands as it is, at any depth: so it must when it is moved. */
  getJsonDefinition(keepsUnbound?: boolean): Written | undefined
}

type SetError = (error: { readonly message: string }) => void

/** What a grid hands on, through its rows and cells, to every wrapper. */
export interface CanvasProps {
  readonly idGenerator: IDGenerator
  readonly wrapper: ComponentType<WrapperProps>
  readonly setError?: SetError
  readonly showDeleteButton?: boolean
}

/** The cell that holds a control which can be dragged. */
export interface DragSource {
  /** The drag of this control has ended, wherever that was. */
  notifyMove(event: unknown, context: Draft): void
}

export interface Wrapper {
  getWrappedInstance(): Writer | null | undefined
}

/** A builder's own view around each placed control. */
export interface WrapperProps extends CanvasProps {
  readonly metadata: Draft
  readonly parentRef: DragSource
  readonly deleteControl: () => void
  readonly ref?: Ref<Wrapper>
}

/** What a wrapper gives the designer view of a control type. */
export interface DesignerProps extends CanvasProps {
  readonly metadata: Draft
  readonly onSelect: (event: MouseEvent, metadata: Draft) => void
  readonly deleteControl: () => void
  readonly clearSelectedControl: (event: MouseEvent) => void
  readonly dispatch?: () => void
  readonly ref?: Ref<Writer>
}

export type NumericContext = Pick<ControlDefinition, 'units' | 'hiNormal' | 'lowNormal' | 'hiAbsolute' | 'lowAbsolute'>

/** What an observation control gives the designer view of its datatype, and a complex one that of its handler. */
export interface PreviewProps extends NumericContext {
  readonly metadata: Draft
  readonly setError?: SetError
  readonly ref?: Ref<Writer>
}

/** Lets a drop happen by calling `successCallback` with the definition to place. */
export type DropFilter = (dropped: Draft, cell: readonly Draft[], successCallback: (placed: Draft) => void) => void

/** One field of a new definition. */
export interface Attribute {
  readonly name: string
  readonly dataType: string
  readonly defaultValue?: unknown
  /** Of a "complex" one. */
  readonly attributes?: readonly Attribute[]
  readonly elementType?: 'button' | 'text' | 'dropdown'
  readonly elementName?: string
  readonly options?: readonly string[]
  readonly disabled?: boolean
}

/** What a builder needs to know of a control type, datatype, handler or display type. */
export interface Descriptor<Props = never> {
  readonly control: ComponentType<Props>
  readonly designProperties: { readonly isTopLevelComponent: boolean; readonly displayName?: string }
  readonly metadata: { readonly attributes: readonly Attribute[] }
}
