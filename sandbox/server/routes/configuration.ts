import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { MergeService } from '../../../app/common/appFramework/mergeService'
import { recordIn } from '../../../app/common/util/brokenFile'
import { FROM_PACKAGES } from '../../../tools/layoutFiles'
import { Refusal, type Routes } from '../http/answers'
import { fileAt, sent } from '../http/files'

type Files = Record<string, unknown>

/** The rule by which the online client lays an override over its base. */
const merging = new MergeService()

/** One broken file fails its whole bundle, so that devices keep what they have. The answer names the file. */
function read(root: string, path: string): unknown {
  const text = readFileSync(join(root, path), 'utf8')
  try {
    return path.endsWith('.json') ? recordIn(text, path) : text
  } catch (failure) {
    throw new Refusal(500, `BrokenFile: ${failure}`)
  }
}

const isRecord = (value: unknown): value is Files =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/**
 * All files of a module in one record, by file name. Devices have this one copy, so an override is already laid over
 * its base.
 */
function bundle(root: string, module: string): Files | undefined {
  const folder = join(root, 'openmrs/apps', module)
  if (!existsSync(folder)) return undefined
  const names = readdirSync(folder, { withFileTypes: true }).filter(entry => entry.isFile())
  return Object.fromEntries(
    names.map(({ name }) => {
      const content = read(root, `openmrs/apps/${module}/${name}`)
      const override = `override/openmrs/apps/${module}/${name}`
      const applies = isRecord(content) && content.shouldOverRideConfig && existsSync(join(root, override))
      return [name, applies ? merging.merge(content, read(root, override) as Files) : content]
    }),
  )
}

/** For which there are texts. */
export function languagesIn(root: string): string[] {
  const folder = join(root, 'openmrs/i18n')
  const files = existsSync(folder) ? readdirSync(folder, { recursive: true, encoding: 'utf8' }) : []
  return files.flatMap(path => /locale_(\w+)\.json$/.exec(path)?.[1] ?? [])
}

function file(root: string, path: string): Response | undefined {
  const found =
    fileAt(root, path) ?? (FROM_PACKAGES[path] && fileAt(join(import.meta.dirname, '../../..'), FROM_PACKAGES[path]))
  if (!found) return undefined
  const answer = sent(found)
  // Opened as a page, it would run with the session of whoever opens it.
  if (/\.(html|svg)$/.test(path)) answer.headers.set('Content-Security-Policy', "script-src 'none'")
  return answer
}

/** The implementation's configuration, from the folder in which it is kept. */
export const configurationRoutes = (root: string): Routes => ({
  'GET /zanvik_config/openmrs/apps/:module/:file': request => {
    const { module = '', file: name = '' } = request.req.param()
    return name === `${module}.json` && /^\w+$/.test(module)
      ? bundle(root, module)
      : file(root, `openmrs/apps/${module}/${name}`)
  },
  'GET /zanvik_config/*': request => file(root, request.req.path.replace('/zanvik_config/', '')),
  'GET /implementation_config/*': request =>
    file(join(root, 'override'), request.req.path.replace('/implementation_config/', '')),
})
