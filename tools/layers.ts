/** Holds the direction of imports: each layer may use those below it, never those above or, among pages, beside it. */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, normalize } from 'node:path'

/** From the top down. Folders in one row may use each other, except pages. */
const LAYERS: readonly (readonly string[])[] = [
  ['app/starter', 'app/serviceWorker', 'app/offline', 'app/home', 'app/clinical', 'app/registration'],
  [
    'app/common/auth',
    'app/common/appFramework',
    'app/common/i18n',
    'app/common/logging',
    'app/common/models',
    'app/common/patient',
    'app/common/obs',
    'app/common/conceptSet',
    'app/common/uiHelper',
    'app/common/displayControls',
  ],
  ['app/common/strategies'],
  ['app/common/offline'],
  ['app/common/domain'],
  ['app/common/page'],
  ['app/common/ui'],
  ['app/common/records', 'app/common/util'],
]
const LIBRARY = 'app/components/zanvik-form-controls'
const LIBRARY_MAY_USE = [LIBRARY, 'app/common/ui']

const isIn = (file: string, folder: string) => file.startsWith(`${folder}/`)
const layerOf = (file: string) => LAYERS.findIndex(folders => folders.some(folder => isIn(file, folder)))
const pageOf = (file: string) => LAYERS[0]?.find(folder => isIn(file, folder))

/** Why a file may not import another; nothing when it may. */
export function objection(from: string, to: string): string | undefined {
  if (!isIn(from, 'app') || !isIn(to, 'app')) return isIn(from, 'app') && !to.includes('node_modules') ? 'the app uses nothing outside its folder' : undefined
  if (isIn(from, LIBRARY)) return LIBRARY_MAY_USE.some(folder => isIn(to, folder)) ? undefined : 'the form library uses only itself and common/ui'
  const [own, other] = [layerOf(from), layerOf(to)]
  if (own < 0) return `${dirname(from)} has no place in tools/layers.ts`
  if (other >= 0 && other < own) return 'imports go down, never up'
  if (own === 0 && other === 0 && pageOf(from) !== pageOf(to)) return 'pages do not use each other'
  return undefined
}

/** Tests and what they share, such as `testDevice.ts`, put pieces of every layer together. */
const FOR_TESTS = /\.test\.tsx?$|\/test[A-Z]\w*\.tsx?$/
const IMPORT = /(?:from|import)\s*\(?\s*['"](\.[^'"]+)['"]/g

export function* findObjections(folder = 'app'): Generator<string> {
  for (const entry of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    const file = join(folder, entry)
    if (!/\.tsx?$/.test(file) || FOR_TESTS.test(file)) continue
    for (const [, target = ''] of readFileSync(file, 'utf8').matchAll(IMPORT)) {
      const imported = normalize(join(dirname(file), target))
      const reason = objection(file, imported)
      if (reason) yield `${file} imports ${imported}: ${reason}`
    }
  }
}
