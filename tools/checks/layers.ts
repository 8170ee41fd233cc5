/** Holds the direction of imports: each layer may use those below it, never those above or, among pages, beside it. */
import { circlesIn, importsOf, readSources } from './imports'

/** The scripts that bring the form library to pages which are not ours. */
const FORM_SCRIPTS = 'app/forms'
const PAGES = [
  'app/starter',
  'app/serviceWorker',
  'app/offline',
  'app/home',
  'app/clinical',
  'app/registration',
  FORM_SCRIPTS,
]
const FORM_LIBRARY = 'app/components/zanvik-form-controls'
/** What only such pages load. */
const FOR_OTHERS = [FORM_SCRIPTS, `${FORM_LIBRARY}/src/designer`, `${FORM_LIBRARY}/src/published`]
const AREAS = [
  'auth',
  'appFramework',
  'attributeTypes',
  'i18n',
  'logging',
  'patient',
  'photoCapture',
  'conceptSet',
  'uiHelper',
  'displayControls',
]
const common = (...names: readonly string[]) => names.map(name => `app/common/${name}`)

/** From the top down. Folders in one row may use each other, except pages. */
const LAYERS = [
  PAGES,
  [...common(...AREAS), FORM_LIBRARY],
  common('strategies'),
  common('offline'),
  common('domain'),
  common('page'),
  common('ui'),
  common('records', 'util'),
]

const isIn = (path: string, folder: string) => `${path}/`.startsWith(`${folder}/`)
const isForOthers = (path: string) => FOR_OTHERS.some(folder => isIn(path, folder))
const layerOf = (path: string) => LAYERS.findIndex(folders => folders.some(folder => isIn(path, folder)))
const pageOf = (path: string) => PAGES.find(folder => isIn(path, folder))

/** Why a file of the app may not import another; nothing when it may. */
function objection(from: string, to: string): string | undefined {
  if (!isIn(to, 'app')) return 'the app uses nothing outside its folder'
  if (layerOf(from) < 0 || layerOf(to) < 0) return 'every folder needs a place in tools/checks/layers.ts'
  if (isIn(from, FORM_LIBRARY) && !isIn(to, FORM_LIBRARY) && !isIn(to, 'app/common/ui'))
    return 'the form library uses only itself and common/ui'
  if (isForOthers(to) && !isForOthers(from)) return 'neither the app nor the renderer loads what is for other pages'
  if (layerOf(to) < layerOf(from)) return 'imports go down, never up'
  if (pageOf(to) && pageOf(to) !== pageOf(from)) return 'pages do not use each other'
  return undefined
}

/** Tests and what they share, such as `testRecords.ts`, put pieces of every layer together. */
const FOR_TESTS = /\.test\.tsx?$|\/test[A-Z]\w*\.tsx?$/

/** One line for each import of a file that goes the wrong way. */
export function objectionsTo(file: string, code: string): string[] {
  if (FOR_TESTS.test(file)) return []
  return importsOf(file, code).flatMap(imported => {
    const reason = objection(file, imported)
    return reason ? [`${file} imports ${imported}: ${reason}`] : []
  })
}

/** The layers are the app's; no circle is allowed anywhere. */
export function findObjections(): string[] {
  const sources = readSources('app', 'bench', 'sandbox', 'tests', 'tools')
  const ofApp = [...sources].filter(([file]) => isIn(file, 'app'))
  return [...ofApp.flatMap(([file, code]) => objectionsTo(file, code)), ...circlesIn(sources)]
}
