/** What only the files of a configuration can show: the app never hears of it. */
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { basename, join, sep } from 'node:path'
import { clinicalConfig } from '../app/clinical/settings/fileKinds'
import { medicationFile } from '../app/clinical/settings/medicationKinds'
import { isRecord } from '../app/common/appFramework/settings/kinds'
import { homeFileKinds } from '../app/home/fileKinds'
import { registrationConfig } from '../app/registration/start/fileKinds'

/** The files that are read without being named anywhere. */
const READ_BY_NAME = [
  /^apps\/home\/(app|extension|offline-config)\.json$/,
  /^apps\/registration\/((app|extension)\.json|fieldValidation\.js)$/,
  /^apps\/clinical\/((app|extension(-[^/]+)?|dashboard|visit|medication)\.json|formConditions\.js)$/,
  /^apps\/dbNameCondition\/dbNameCondition\.js$/,
  /^i18n\/(clinical|home|offline|registration)\/locale_\w+\.json$/,
  /^forms\/[^/]+\.json$/,
]
/** Where settings have names of ours, and which have their effect there. Those of an `app.json` stand in its `config`. */
const SETTINGS = {
  'apps/home/app.json': {},
  'apps/home/offline-config.json': homeFileKinds['offline-config.json']?.keys ?? {},
  'apps/registration/app.json': registrationConfig.keys,
  'apps/clinical/app.json': clinicalConfig.keys,
  'apps/clinical/medication.json': medicationFile.keys,
}
const TEXT = /\.(json|html|css|js|svg)$/

type Files = ReadonlyMap<string, string>

/** Without what an editor or the system hides there. Such a link may lead nowhere. */
const pathsIn = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(path => !basename(path).startsWith('.'))

/** By their paths, with the content of those that may name others. */
function filesIn(root: string, folder: string): Files {
  const start = join(root, folder)
  const paths = existsSync(start) ? pathsIn(start).sort() : []
  const files = paths.filter(path => statSync(join(start, path)).isFile())
  return new Map(
    files.map(path => [path.replaceAll(sep, '/'), TEXT.test(path) ? readFileSync(join(start, path), 'utf8') : '']),
  )
}

const isRead = (path: string, files: Files) =>
  READ_BY_NAME.some(known => known.test(path)) ||
  [...files].some(([other, text]) => other !== path && text.includes(basename(path)))

interface JsonFile {
  readonly path: string
  readonly text: string
  readonly content: Readonly<Record<string, unknown>>
}

function jsonIn([path, text]: readonly [string, string]): JsonFile[] {
  if (!path.endsWith('.json')) return []
  try {
    const content = JSON.parse(text)
    return isRecord(content) ? [{ path, text, content }] : []
  } catch {
    return []
  }
}

/** The server goes by what a form says of itself. */
function otherwiseCalled({ path, content: { name, version } }: JsonFile): string[] {
  const file = `forms/${String(name).replaceAll(' ', '_')}_${version}.json`
  return path === file ? [] : [`The form in ${path} is called "${name}", version ${version}.`]
}

/** Settings that this file has no use for, but another. */
function misplacedIn({ path, content }: JsonFile): string[] {
  const settings = path.endsWith('/app.json') ? content.config : content
  const placesOf = (name: string) =>
    Object.entries(SETTINGS).flatMap(([file, known]) => (Object.hasOwn(known, name) ? [file] : []))
  if (!(path in SETTINGS) || !isRecord(settings)) return []
  return Object.keys(settings).flatMap(name => {
    const places = placesOf(name)
    return places.length && !places.includes(path)
      ? [`"${name}" has no effect in ${path}, only in ${places.join(' and ')}.`]
      : []
  })
}

/** Texts, and the signs between them. */
const TOKEN = /"(?:[^"\\]|\\.)*"|[{}[\]:]/g

/** Of two members of one name only the last is there, as after a tab was copied and not renamed. */
function repeatedIn(json: string): string[] {
  const repeated: string[] = []
  const open: { readonly name: string; readonly members: Set<string> }[] = []
  let [text, name] = ['', '']
  for (const [token] of json.matchAll(TOKEN)) {
    if (token.startsWith('"')) text = JSON.parse(token)
    else if (token === ':') {
      name = text
      const members = open.at(-1)?.members
      if (members?.has(name)) repeated.push([...open.map(each => each.name), name].filter(Boolean).join('.'))
      members?.add(name)
    } else {
      if (token === '{' || token === '[') open.push({ name, members: new Set() })
      else open.pop()
      name = ''
    }
  }
  return repeated
}

/** One sentence for each. A file that is no JSON at all is left to the app, which names it. */
export function configurationRemarks(root: string): string[] {
  const [files, overrides] = [filesIn(root, 'openmrs'), filesIn(root, 'override/openmrs')]
  const isOverlaid = (path: string) => files.get(path)?.includes('"shouldOverRideConfig"')
  const unread = [
    ...[...files.keys()].filter(path => !isRead(path, files)).map(path => `openmrs/${path}`),
    ...[...overrides.keys()].filter(path => !isOverlaid(path)).map(path => `override/openmrs/${path}`),
  ]
  const records = [...files, ...overrides].flatMap(jsonIn)
  const remarks = [
    ...unread.map(path => `Nothing reads ${path}.`),
    ...records.filter(({ path }) => path.startsWith('forms/')).flatMap(otherwiseCalled),
    ...records.flatMap(({ path, text }) =>
      repeatedIn(text).map(name => `"${name}" stands twice in ${path}: only the last one counts.`),
    ),
    ...records.flatMap(misplacedIn),
  ]
  return [...new Set(remarks)]
}

/** Changes with every file. */
function stateOf(root: string): string {
  return pathsIn(root)
    .map(path => `${path} ${statSync(join(root, path)).mtimeMs}`)
    .join()
}

/**
 * Answers at each call what is new since the last one. A watcher of the system's would go with the folder when another
 * takes its place. What is still being written waits for the next call.
 */
export function newRemarks(root: string): () => string[] {
  let [state, judged, remarks] = [stateOf(root), '', [] as string[]]
  return () => {
    const [earlier, known] = [state, remarks]
    try {
      state = stateOf(root)
      if (state !== earlier || state === judged) return []
      remarks = configurationRemarks(root)
      judged = state
      return remarks.filter(text => !known.includes(text))
    } catch {
      state = 'being replaced'
      return []
    }
  }
}
