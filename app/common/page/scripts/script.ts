import type { QuickJSContext, QuickJSHandle, QuickJSWASMModule } from 'quickjs-emscripten-core'
import { localize } from './localize'
import { SCRIPT_PRELUDE } from './scriptPrelude'
import { decodeValue, encodeValue } from './scriptValues'

/** Where a value stands in a script: names from the global object down. A text is split at its dots. */
type ScriptPath = string | readonly string[]

/** Functions that the page lends to a script for one call. They get and give JSON copies. */
type ScriptBridge = Readonly<Record<string, (...values: never[]) => unknown>>

export interface ScriptOptions {
  /** Records that stand empty when the text runs, for it to fill, such as "Zanvik.ConceptSet.FormConditions". */
  readonly namespaces?: readonly string[]
  /** Our own code that runs in the context before the text, with `bridge` at hand. */
  readonly prelude?: string
  /** Where the text comes from, which its failures tell. */
  readonly file?: string
}

/** A script that failed, ran too long or too deep. */
export class ScriptFailure extends Error {
  override readonly name = 'ScriptFailure'
}

/** What is wrong with a silent function. */
export const NO_RETURN = 'There is no "return"'

const TIME_LIMIT = 2000
/** With more, endless recursion would use up the page's own stack first. */
const STACK_LIMIT = 128 * 1024

const TOO_LONG = `A script of the configuration was stopped after ${TIME_LIMIT / 1000} seconds`
const TOO_DEEP = 'A script of the configuration was stopped because its calls went too deep'
const TOO_LARGE = 'A script of the configuration was stopped because it took too much memory'

/** By the engine's words for a limit that was reached. */
const LIMITS_REACHED: Readonly<Record<string, string>> = {
  'InternalError: stack overflow': TOO_DEEP,
  'InternalError: out of memory': TOO_LARGE,
}

const segments = (path: ScriptPath) => (typeof path === 'string' ? path.split('.') : path)

/** A script may throw anything; the engine's own errors have a name and a message. */
function reasonOf(thrown: unknown): string {
  const isError = typeof thrown === 'object' && thrown !== null && 'name' in thrown && 'message' in thrown
  const text = isError ? `${thrown.name}: ${thrown.message}` : String(thrown)
  return LIMITS_REACHED[text] ?? text
}

function print(level: unknown, texts: readonly unknown[]): void {
  // biome-ignore lint/suspicious/noConsole: what configuration scripts print is for those who write them.
  console[level === 'warn' || level === 'error' ? level : 'info'](...texts)
}

/** One configuration text in a context of its own, which lasts as long as the page. Its functions stay inside. */
export class Script {
  private readonly context: QuickJSContext
  /** The operations of `SCRIPT_PRELUDE`. */
  private readonly operations: QuickJSHandle
  /** When the call under way must end; null between calls. */
  private deadline: number | null = null
  private isStopped = false
  private bridge: ScriptBridge = {}
  private readonly file: string | undefined

  constructor(engine: QuickJSWASMModule, text: string, { namespaces = [], prelude = '', file }: ScriptOptions) {
    this.file = file
    const interruptHandler = () => this.stopIfLate()
    this.context = engine.newRuntime({ maxStackSizeBytes: STACK_LIMIT, interruptHandler }).newContext()
    this.lend('__print', (level, texts) => print(level, texts))
    this.lend('__call', (name, values) => this.answer(String(name), values))
    this.lend('__localize', (name, values) => localize(String(name), values))
    this.operations = this.evaluate(SCRIPT_PRELUDE)
    try {
      for (const path of namespaces) this.ask('hold', path)
      for (const code of [prelude, text]) this.evaluate(code).dispose()
    } catch (failure) {
      if (failure instanceof ScriptFailure && failure.message.startsWith(TOO_LARGE)) this.giveMemoryBack()
      throw failure
    }
  }

  /**
   * Calls a function of the script with copies of `values` and answers a copy of its result. Its global variables are
   * as the text has left them, whatever earlier calls have done to them.
   */
  call<T = unknown>(path: ScriptPath, values: readonly unknown[] = [], bridge: ScriptBridge = {}): T {
    const outer = this.bridge
    this.bridge = bridge
    try {
      return this.ask(this.deadline === null ? 'callAnew' : 'call', path, values)
    } finally {
      this.bridge = outer
    }
  }

  has(path: ScriptPath): boolean {
    return this.ask('has', path)
  }

  /** Names of the members of a record of the script. */
  names(path: ScriptPath): readonly string[] {
    return this.ask('names', path)
  }

  /** Whether a function never answers anything, because its text holds no "return". */
  isSilent(path: ScriptPath): boolean {
    return this.ask('isSilent', path)
  }

  /** A copy of a value of the script; functions in it are left out. */
  read<T = unknown>(path: ScriptPath): T {
    return this.ask('read', path)
  }

  private failure(reason: string): ScriptFailure {
    return new ScriptFailure(this.file ? `${reason}, in ${this.file}` : reason)
  }

  private giveMemoryBack(): void {
    for (const held of [this.operations, this.context, this.context.runtime]) held.dispose()
  }

  private evaluate(code: string): QuickJSHandle {
    return this.withinLimits(() => this.context.evalCode(code, 'configuration.js'))
  }

  private ask<T>(
    operation: 'hold' | 'call' | 'callAnew' | 'has' | 'isSilent' | 'names' | 'read',
    path: ScriptPath,
    values: readonly unknown[] = [],
  ): T {
    const { context, operations } = this
    const question = context.newString(encodeValue([operation, segments(path), values]))
    try {
      const answer = this.withinLimits(() => context.callFunction(operations, context.undefined, question))
      return this.copyOf(answer) as T
    } finally {
      question.dispose()
    }
  }

  /** A script can make the prelude answer anything. Making a text of an object would run its code without a limit. */
  private copyOf(answer: QuickJSHandle): unknown {
    const { context } = this
    const text = answer.consume(held => (context.typeof(held) === 'string' ? context.getString(held) : undefined))
    if (text === undefined) throw this.failure('A script of the configuration gave an answer that cannot be read')
    return decodeValue(text)
  }

  /** A call made from within another one keeps to the time that is left of that one. */
  private withinLimits(work: () => ReturnType<QuickJSContext['evalCode']>): QuickJSHandle {
    const outer = this.deadline
    this.deadline = outer ?? performance.now() + TIME_LIMIT
    try {
      const result = work()
      if (!result.error && !this.isStopped) return result.value
      const thrown = (result.error ?? result.value).consume(held => this.isStopped || this.context.dump(held))
      throw this.failure(this.isStopped ? TOO_LONG : reasonOf(thrown))
    } catch (failure) {
      // A few recursions inside the engine itself use up the page's stack before its own.
      throw failure instanceof RangeError ? this.failure(TOO_DEEP) : failure
    } finally {
      this.deadline = outer
      if (outer === null && this.isStopped) this.setStopped(false)
    }
  }

  private stopIfLate(): boolean {
    if (this.deadline !== null && performance.now() > this.deadline) this.setStopped(true)
    return this.isStopped
  }

  /**
   * A promise or an `async` function swallows the engine's interruption, and the loop around it would go on for ever.
   * So a script that is stopped has no room for another call.
   */
  private setStopped(isStopped: boolean): void {
    this.isStopped = isStopped
    this.context.runtime.setMaxStackSize(isStopped ? 1 : STACK_LIMIT)
  }

  /** Puts a function of the page where the prelude takes it from. */
  private lend(name: string, target: (first: unknown, values: never[]) => unknown): void {
    const { context } = this
    const lent = context.newFunction(name, text => {
      const [first, values] = decodeValue(context.getString(text)) as [unknown, never[]]
      return context.newString(encodeValue(target(first, values)))
    })
    lent.consume(handle => context.setProp(context.global, name, handle))
  }

  private answer(name: string, values: never[]): unknown {
    const target = Object.hasOwn(this.bridge, name) ? this.bridge[name] : undefined
    if (!target) throw new TypeError(`The page offers no ${name} to this script`)
    return target(...values)
  }
}
