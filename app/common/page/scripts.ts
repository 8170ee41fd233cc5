import type { QuickJSContext, QuickJSHandle, QuickJSRuntime, QuickJSWASMModule } from 'quickjs-emscripten-core'
import { SCRIPT_PRELUDE } from './scriptPrelude'
import { decodeValue, encodeValue } from './scriptValues'

/** Where a value stands in a script: names from the global object down. A text is split at its dots. */
export type ScriptPath = string | readonly string[]

/** Functions that the page lends to a script for one call. They get and give JSON copies. */
export type ScriptBridge = Readonly<Record<string, (...values: never[]) => unknown>>

export interface ScriptOptions {
  /** Records that stand empty when the text runs, for it to fill, such as "Zanvik.ConceptSet.FormConditions". */
  readonly namespaces?: readonly string[]
  /** Our own code that runs in the context before the text, with `bridge` at hand. */
  readonly prelude?: string
}

/** A script that failed, ran too long or too deep. */
export class ScriptFailure extends Error {
  override readonly name = 'ScriptFailure'
}

const TIME_LIMIT = 2000
const STACK_LIMIT = 128 * 1024
const MEMORY_LIMIT = 64 * 1024 * 1024

const segments = (path: ScriptPath) => (typeof path === 'string' ? path.split('.') : path)

/** One configuration text in a context of its own, which lasts as long as the page. Its functions stay inside. */
export class Script {
  private readonly context: QuickJSContext
  private readonly entry: QuickJSHandle
  private deadline = 0
  private bridge: ScriptBridge = {}

  constructor(runtime: QuickJSRuntime, text: string, { namespaces = [], prelude = '' }: ScriptOptions) {
    runtime.setMaxStackSize(STACK_LIMIT)
    runtime.setMemoryLimit(MEMORY_LIMIT)
    runtime.setInterruptHandler(() => Date.now() > this.deadline)
    this.context = runtime.newContext()
    this.context.newFunction('send', (name, values) => this.answer(name, values)).consume(send => this.context.setProp(this.context.global, '__send', send))
    this.entry = this.limited(() => this.run(SCRIPT_PRELUDE))
    const holders = namespaces.map(path => `hold(${JSON.stringify(segments(path))})`)
    this.limited(() =>
      this.run(`(({ hold }) => { ${holders.join(';')} })`).consume(make =>
        this.finish(this.context.callFunction(make, this.context.undefined, this.entry)).dispose(),
      ),
    )
    for (const part of [prelude, text]) if (part) this.limited(() => this.run(part).dispose())
  }

  /** Calls a function of the script with copies of `values` and answers a copy of its result. */
  call<T = unknown>(path: ScriptPath, values: readonly unknown[] = [], bridge: ScriptBridge = {}): T {
    const outer = this.bridge
    this.bridge = bridge
    try {
      return decodeValue(this.limited(() => this.text('invoke', segments(path), values))) as T
    } finally {
      this.bridge = outer
    }
  }

  has(path: ScriptPath): boolean {
    return !['undefined', 'null'].includes(this.describe(path).type)
  }

  /** Names of the members of a record of the script. */
  names(path: ScriptPath): readonly string[] {
    return this.describe(path).names
  }

  /** A copy of a value of the script; functions in it are left out. */
  read<T = unknown>(path: ScriptPath): T {
    return this.describe(path).value as T
  }

  private describe(path: ScriptPath) {
    return decodeValue(this.limited(() => this.text('describe', segments(path)))) as { type: string; names: string[]; value?: unknown }
  }

  private text(operation: string, ...values: readonly unknown[]): string {
    const { context } = this
    const handles = values.map(value => context.newString(encodeValue(value)))
    try {
      const result = context.getProp(this.entry, operation).consume(target => context.callFunction(target, context.undefined, ...handles))
      return this.finish(result).consume(handle => context.getString(handle))
    } finally {
      for (const handle of handles) handle.dispose()
    }
  }

  private run(code: string): QuickJSHandle {
    return this.finish(this.context.evalCode(code, 'configuration.js'))
  }

  private finish(result: ReturnType<QuickJSContext['evalCode']>): QuickJSHandle {
    if (!result.error) return result.value
    const reason = result.error.consume(error => this.context.dump(error)) as { name?: string; message?: string } | string
    throw new ScriptFailure(typeof reason === 'object' && reason?.message ? `${reason.name}: ${reason.message}` : String(reason))
  }

  /** A call made from within another one keeps to the time that is left of that one. */
  private limited<T>(work: () => T): T {
    if (this.deadline) return work()
    this.deadline = Date.now() + TIME_LIMIT
    try {
      return work()
    } finally {
      this.deadline = 0
    }
  }

  private answer(name: QuickJSHandle, values: QuickJSHandle): QuickJSHandle {
    const [kind = '', operation = ''] = this.context.getString(name).split(/:(.*)/s)
    const given = decodeValue(this.context.getString(values)) as never[]
    if (kind === 'console') print(given as unknown as ConsoleLine)
    const target = Object.hasOwn(this.bridge, operation) ? this.bridge[operation] : undefined
    if (kind === 'bridge' && !target) throw new TypeError(`The page offers no ${operation} to this script`)
    return this.context.newString(encodeValue(target?.(...given)))
  }
}

type ConsoleLine = [level: 'info' | 'warn' | 'error', ...texts: string[]]

function print([level, ...texts]: ConsoleLine): void {
  // biome-ignore lint/suspicious/noConsole: what configuration scripts print is for those who write them.
  console[level](...texts)
}

/** It weighs as much as all the rest of a page, so it is brought only when a script is to run. */
async function loadEngine(): Promise<QuickJSWASMModule> {
  const { newQuickJSWASMModuleFromVariant } = await import('quickjs-emscripten-core')
  return newQuickJSWASMModuleFromVariant(import('@jitl/quickjs-singlefile-browser-release-sync'))
}

/**
 * Runs the scripts that the implementation's configuration supplies, shut off from the page, its storage and the network.
 * A state whose screens run scripts awaits `ready` among its resolves; everything after that is synchronous.
 */
export class Scripts {
  private engine: QuickJSWASMModule | undefined
  private loading: Promise<void> | undefined
  private readonly loaded = new Map<string, Script | ScriptFailure>()

  ready(): Promise<void> {
    this.loading ??= loadEngine().then(engine => {
      this.engine = engine
    })
    return this.loading
  }

  /** Runs a text once. The same text with the same options answers the same script, or the same failure, again. */
  load(text: string, options: ScriptOptions = {}): Script {
    const key = JSON.stringify([text, options])
    const script = this.loaded.get(key) ?? this.start(text, options)
    this.loaded.set(key, script)
    if (script instanceof ScriptFailure) throw script
    return script
  }

  private start(text: string, options: ScriptOptions): Script | ScriptFailure {
    if (!this.engine) throw new Error('Scripts are not ready yet')
    try {
      return new Script(this.engine.newRuntime(), text, options)
    } catch (failure) {
      if (failure instanceof ScriptFailure) return failure
      throw failure
    }
  }
}
