import wasm from 'whole:@jitl/quickjs-wasmfile-release-sync/wasm'
import variant from '@jitl/quickjs-wasmfile-release-sync'
import { newQuickJSWASMModuleFromVariant, newVariant } from 'quickjs-emscripten-core'
import { LoadedScripts, SCRIPT_MEMORY } from '../common/page/scripts/loadedScripts'

/** Waits for nothing outside of this script: a promise of the browser's own would be kept only after the page's next one. */
function instantiateWasm(imports: WebAssembly.Imports, done: (instance: WebAssembly.Instance) => void) {
  const bytes = Uint8Array.from(atob(wasm), character => character.charCodeAt(0))
  done(new WebAssembly.Instance(new WebAssembly.Module(bytes), imports))
  return {}
}

/** Runs the scripts of forms from the page's next script on: `renderWithControls` answers at once. */
export class ScriptsAtHand extends LoadedScripts {
  constructor() {
    super()
    const wasmMemory = new WebAssembly.Memory(SCRIPT_MEMORY)
    const settings = newVariant(variant, { wasmMemory, emscriptenModule: { instantiateWasm } as object })
    newQuickJSWASMModuleFromVariant(settings).then(
      engine => {
        this.engine = engine
      },
      failure => reportError(failure),
    )
  }
}
