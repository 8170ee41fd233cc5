import type { FormServices } from '../contracts'
import type { ControlRecord } from './ControlRecord'
import { find } from './ControlRecordTreeMgr'
import { FormContext } from './FormContext'
import { FORM_EVENTS } from './formEvents'
import { changedValues } from './values'

/** How often the script of one control runs for one change. Scripts that never agree on their values end here. */
const MOST_RUNS = 10

/** Runs the scripts that a form's author wrote, for one patient. */
export class ScriptRunner {
  constructor(
    private readonly services: Pick<FormServices, 'scripts'>,
    private readonly patient: unknown,
  ) {}

  /** Answers the tree as the script leaves it. */
  execute(text: string | undefined, tree: ControlRecord): ControlRecord {
    if (!text) return tree
    const context = new FormContext(tree, this.patient)
    this.services.scripts.load('', { prelude: FORM_EVENTS }).call('runFormEvent', [text], context.bridge)
    return context.tree
  }

  /** Runs the scripts of controls that got a value, then those of every control whose value changed by that, until none does. */
  settle(tree: ControlRecord, formFieldPaths: readonly string[]): ControlRecord {
    const waiting = new Set(formFieldPaths)
    const runs = new Map<string, number>()
    let current = tree
    for (const path of waiting) {
      waiting.delete(path)
      const count = runs.get(path) ?? 0
      if (count === MOST_RUNS) continue
      runs.set(path, count + 1)
      const next = this.react(current, path)
      for (const changed of changedValues(current, next)) waiting.add(changed)
      current = next
    }
    return current
  }

  /** A script that fails takes nothing back of what the person did. */
  private react(tree: ControlRecord, formFieldPath: string): ControlRecord {
    try {
      return this.execute(find(tree, formFieldPath)?.control?.events?.onValueChange, tree)
    } catch (failure) {
      reportError(failure)
      return tree
    }
  }
}
