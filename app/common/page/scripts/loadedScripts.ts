import type { QuickJSWASMModule } from 'quickjs-emscripten-core'
import { Script, ScriptFailure, type ScriptOptions } from './script'

/**
 * In pages of 64 KB: from 16 to 64 MB, for all scripts together.
 * The engine's own limit looks at each allocation alone, and would let a script take the device's whole memory.
 */
export const SCRIPT_MEMORY = { initial: 256, maximum: 1024 }

/** The scripts that run in an engine, once that is there. */
export class LoadedScripts {
  protected engine: QuickJSWASMModule | undefined
  private readonly loaded = new Map<string, Script | ScriptFailure>()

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
      return new Script(this.engine, text, options)
    } catch (failure) {
      if (failure instanceof ScriptFailure) return failure
      throw failure
    }
  }
}
