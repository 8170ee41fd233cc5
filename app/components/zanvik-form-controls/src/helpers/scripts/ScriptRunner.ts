import type { FormServices } from '../../contracts'
import type { ControlRecord } from '../ControlRecord'
import { find } from '../ControlRecordTreeMgr'
import type { FormName } from '../formNamespace'
import { changedValues } from '../values'
import { FormContext, nameOf, type Surroundings } from './FormContext'
import { FORM_EVENTS } from './formEvents'

/** How often the script of one control runs for one change. Scripts that never agree on their values end here. */
const MOST_RUNS = 10

const scriptOf = (record: ControlRecord | undefined): string | undefined => record?.control?.events?.onValueChange

interface OfForm extends Surroundings {
  /** Whose scripts they are, for those who mend them. */
  readonly form: FormName
  /** What they take for today, if it is an earlier one. */
  readonly day?: Date | null
}

/** Runs the scripts that a form's author wrote, for one patient. */
export class ScriptRunner {
  constructor(
    private readonly services: Pick<FormServices, 'scripts'>,
    private readonly surroundings: OfForm,
  ) {}

  /** Answers the tree as the script leaves it. `owner` is the control that has the script; else it is the form's own. */
  execute(text: string | undefined, tree: ControlRecord, owner?: ControlRecord): ControlRecord {
    if (!text?.trim()) return tree
    const { day, form } = this.surroundings
    const context = new FormContext(tree, this.surroundings)
    try {
      this.services.scripts.load('', { prelude: FORM_EVENTS }).call('runFormEvent', [text, day], context.bridge)
    } catch (cause) {
      const reason = cause instanceof Error ? cause.message : String(cause)
      const place = owner ? `of "${nameOf(owner)}" (${owner.control?.id})` : 'that opens it'
      throw new Error(`${reason}, in the form "${form.name}" ${form.version}, in the script ${place}`, { cause })
    }
    return context.tree
  }

  /**
   * Runs the scripts of controls that got a value, then those of every control whose value changed by that, until none
   * does.
   */
  settle(tree: ControlRecord, reporting: readonly ControlRecord[]): ControlRecord {
    const waiting = new Set(reporting.filter(scriptOf).map(record => record.key))
    const runs = new Map<string, number>()
    let current = tree
    for (const key of waiting) {
      waiting.delete(key)
      const count = runs.get(key) ?? 0
      if (count === MOST_RUNS) continue
      runs.set(key, count + 1)
      const next = this.react(current, key)
      for (const record of changedValues(current, next).filter(scriptOf)) waiting.add(record.key)
      current = next
    }
    return current
  }

  /** A script that fails takes nothing back of what the person did. */
  private react(tree: ControlRecord, key: string): ControlRecord {
    try {
      const owner = find(tree, key)
      return this.execute(scriptOf(owner), tree, owner)
    } catch (failure) {
      reportError(failure)
      return tree
    }
  }
}
