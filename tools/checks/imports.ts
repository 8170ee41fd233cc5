/** Which of the project's files import which, and the circles among them. Imports of types count too. */
import { readdirSync, readFileSync } from 'node:fs'
import { posix, sep } from 'node:path'

/** The code of each file, by its path from the top. */
type Sources = ReadonlyMap<string, string>

const IMPORT = /\b(?:from|import)\s*\(?\s*['"](\.[^'"]*)['"]/g
const ENDINGS = ['', '.ts', '.tsx', '/index.ts', '/index.tsx']

export function readSources(...folders: readonly string[]): Sources {
  const files = folders.flatMap(folder =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(entry => `${folder}/${entry.replaceAll(sep, '/')}`),
  )
  return new Map(files.filter(file => /\.tsx?$/.test(file)).map(file => [file, readFileSync(file, 'utf8')]))
}

/** As paths from the top, with an ending only where the import has one. */
export const importsOf = (file: string, code: string): string[] =>
  [...code.matchAll(IMPORT)].map(([, target = '']) => posix.join(posix.dirname(file), target, '.'))

export const fileAt = (path: string, sources: Sources): string | undefined =>
  ENDINGS.map(ending => path + ending).find(file => sources.has(file))

export const filesImportedBy = (file: string, sources: Sources): Set<string> =>
  new Set(importsOf(file, sources.get(file) ?? '').flatMap(path => fileAt(path, sources) ?? []))

/** One line for each import that closes a circle. */
export function circlesIn(sources: Sources): string[] {
  const circles: string[] = []
  const seen = new Set<string>()
  const follow = (file: string, way: readonly string[]) => {
    if (way.includes(file)) circles.push(`A circle of imports: ${[...way.slice(way.indexOf(file)), file].join(' > ')}`)
    if (seen.has(file)) return
    seen.add(file)
    for (const next of filesImportedBy(file, sources)) follow(next, [...way, file])
  }
  for (const file of sources.keys()) follow(file, [])
  return circles
}
