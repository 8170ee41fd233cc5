// @vitest-environment node
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { fileAt, filesImportedBy, readSources } from '../../tools/checks/imports'
import { FAILURE_TEXTS } from '../common/page/http/httpErrors'

const KEY = /['"]([A-Z][A-Z0-9]*(?:_[A-Z0-9]+)+)['"]/g
/** Written like keys, but names of other things. */
const OTHER_NAMES = [
  'FULLY_SPECIFIED',
  'ARRAY_BUFFER',
  'CRITICALLY_HIGH',
  'CRITICALLY_LOW',
  'DATE_TIME',
  'LAYOUT_25_75',
  'LAYOUT_75_25',
  'REGISTRATION_CONCEPTS',
  'ZANVIK_TRANSLATE_LANG_KEY',
  'UNABLE_TO_GET_PROVIDER_DATA',
  'RESTWS_V1',
]
/** Shared code holds a few keys that only these pages show. */
const SHOWN_ONLY_ON: Readonly<Record<string, readonly string[]>> = {
  LOGIN_LABEL: ['home'],
  NO_DISPOSTIONS: ['clinical'],
  MEDICATION_ALREADY_ACTIVE: ['clinical', 'home'],
  MEDICATION_CHANGED: ['clinical'],
}
/** These pages carry the code for records along with the services, but show none of them. */
const WITHOUT_RECORDS = ['home', 'offline']

/** A page carries none of the code behind its types. */
const TYPES = /^import type [\s\S]*? from '[^']*'$/gm
const sources = new Map([...readSources('app')].map(([file, code]) => [file, code.replace(TYPES, '')]))

/** The code that a page loads, from its entry on. */
function codeOf(file: string, seen = new Map<string, string>()): Map<string, string> {
  if (seen.has(file)) return seen
  seen.set(file, sources.get(file) ?? '')
  for (const imported of filesImportedBy(file, sources)) codeOf(imported, seen)
  return seen
}

function isShownOn(page: string, key: string): boolean {
  const [, only] = Object.entries(SHOWN_ONLY_ON).find(([start]) => key.startsWith(start)) ?? []
  return !OTHER_NAMES.includes(key) && (only ?? [page]).includes(page)
}

const textsOf = (page: string, file = 'locale_en.json'): Record<string, string> =>
  JSON.parse(readFileSync(join('app/i18n', page, file), 'utf8'))
const pages = readdirSync('app/i18n', { withFileTypes: true }).flatMap(entry =>
  entry.isDirectory() ? [entry.name] : [],
)

it.each(pages)('the page %s has an English sentence for every key that its code uses', page => {
  const entry = fileAt(`app/${page}/main`, sources) ?? 'app/common/appFramework/startModule.tsx'
  const texts = textsOf(page)
  const shown = [...codeOf(entry)].filter(
    ([file]) => !WITHOUT_RECORDS.includes(page) || !file.startsWith('app/common/domain/'),
  )
  const keys = shown.flatMap(([, code]) => [...code.matchAll(KEY)].map(([, key = '']) => key))
  const missing = [...new Set(keys)].filter(key => isShownOn(page, key) && (!texts[key] || texts[key] === key))
  expect(missing).toEqual([])
})

it.each(pages)('the page %s can tell of every failed request', page => {
  expect(Object.keys(textsOf(page))).toEqual(expect.arrayContaining(Object.values(FAILURE_TEXTS)))
})

/** What a view says in words of its own. Nobody could read these in another language. */
const WORDS = /(?<=[^=]>\s*)[A-Za-z][^<>{}=;()]*[a-z]{2}[^<>{}=;]*?(?=\s*<\/)/g

it.each(['clinical', 'registration'])('the views of the page %s say nothing in English alone', page => {
  const views = [...codeOf(`app/${page}/main.tsx`)].filter(([file]) => file.endsWith('.tsx'))
  expect(views.flatMap(([file, code]) => [...code.matchAll(WORDS)].map(([words]) => [file, words]))).toEqual([])
})

// English stands in only for what an implementation has in a language of its own.
it.each(pages)('the page %s has every text in each of its languages, with the same places for values', page => {
  const outline = (texts: Record<string, string>) =>
    Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, text.match(/\{\{.*?\}\}/g)?.sort()]))
  for (const file of readdirSync(join('app/i18n', page)))
    expect(outline(textsOf(page, file)), file).toStrictEqual(outline(textsOf(page)))
})
