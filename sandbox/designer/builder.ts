import { observable } from 'mobx'
import { createContext, createRef, useContext } from 'react'
import { model } from '../../app/common/page/model'
import { type Draft, FormControls, type FormDefinition, type Grid } from '../formLibrary'
import type { PlacedControl } from './placedControl'

export const NEW_FORM: FormDefinition = { name: 'New form', version: '1', controls: [] }

const hasEmptyEntry = (controls: Draft['controls'] = []): boolean =>
  controls.some(control => !control || hasEmptyEntry(control.controls))

/**
 * The work on one form. The canvas owns what is placed; this knows which control is selected, and asks for the whole.
 */
export class Builder {
  readonly key = crypto.randomUUID()
  readonly canvas = createRef<Grid>()
  readonly idGenerator: InstanceType<typeof FormControls.IDGenerator>
  /** What a designer view or "Fill in" has to say. */
  error: string | null = null
  /** By identifier, so that the selection follows a control that is moved. */
  private readonly placed = observable.map<string, PlacedControl>(undefined, { deep: false })
  /** At most one entry. As a map it draws anew only the two controls that a change of the selection concerns. */
  private readonly selection = observable.map<string, true>()

  constructor(readonly form: FormDefinition) {
    this.idGenerator = new FormControls.IDGenerator(form.controls)
    model(this, { canvas: false, placed: false, selection: false })
  }

  readonly setError = ({ message }: { message: string }) => {
    this.error = message
  }

  get selected(): PlacedControl | undefined {
    const [id] = this.selection.keys()
    return id === undefined ? undefined : this.placed.get(id)
  }

  isSelected(id: string): boolean {
    return this.selection.has(id)
  }

  select(id: string | undefined): void {
    this.selection.replace(id === undefined ? [] : [[id, true]])
  }

  /** Answers what takes it off again. A moved control stands in its new place before it leaves the old one. */
  place(control: PlacedControl): () => void {
    const { id } = control.metadata
    this.placed.set(id, control)
    return () => void (this.placed.get(id) === control && this.placed.delete(id))
  }

  write() {
    return { ...this.form, controls: this.canvas.current?.getControls() ?? [] }
  }

  /** Fails while the renderer would fail on the definition. */
  writeWhole(): FormDefinition {
    const form = this.write()
    if (hasEmptyEntry(form.controls))
      throw new Error(
        'A control has no concept yet, or one of a datatype that forms cannot show. Give it a concept, or delete it.',
      )
    return form as FormDefinition
  }
}

export const BuilderContext = createContext(new Builder(NEW_FORM))
export const useBuilder = () => useContext(BuilderContext)
