import type { FormServices } from '../../contracts'
import type { ControlRecord } from '../ControlRecord'
import { find } from '../ControlRecordTreeMgr'
import { changedValues } from '../values'
import { FormContext } from './FormContext'
import { FORM_EVENTS } from './formEvents'

/** How often the script of one control runs for one change. Scripts that never agree on their values end here. */
const MOST_RUNS = 10

const scriptOf = (record: ControlRecord | undefined): string | undefined => record?.control?.events?.onValueChange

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
      return this.execute(scriptOf(find(tree, key)), tree)
    } catch (failure) {
      reportError(failure)
      return tree
    }
  }
}
