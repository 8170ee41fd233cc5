import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { nativeMethods } from '../../app/common/offline/store/tablet/nativeMethods'

/** The script that gives a page the native objects, with the methods that a shell has and no others. */
export const nativeScript = (): string =>
  `const nativeMethods = ${JSON.stringify(nativeMethods)}\n${readFileSync(join(import.meta.dirname, 'pageScript.js'))}`
