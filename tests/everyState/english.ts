/** Finds what a screen says in English although French was chosen. */
import { readdirSync, readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { concepts } from '../../sandbox/server/hospital/dictionary'
import * as medicines from '../../sandbox/server/hospital/dictionary/medicines'
import type { Hospital } from '../../sandbox/server/hospital/hospital'

/** The same in both languages, or the name of a page. */
const SAME = ['Dose', 'Initial', 'Notes', 'OK', 'Patients', 'Synchronisation', 'Vellico Home', 'Zanvik Home', '(est.)']

/** Of the configuration, what stands for something else than itself on a screen. */
const SETTINGS = ['diagnosisStatus', 'groupBy', 'type']
const MARKUP = /<[^>]*>|\{\{.*?\}\}|\{%.*?%\}/

function* textsIn(value: unknown): Generator<string> {
  if (typeof value === 'string') yield* value.split(MARKUP).map(text => text.trim())
  else if (value instanceof Object)
    for (const [name, member] of Object.entries(value)) if (!SETTINGS.includes(name)) yield* textsIn(member)
}

const filesIn = (folder: string, ending: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter(name => name.endsWith(ending))
    .map(name => readFileSync(`${folder}/${name}`, 'utf8'))

/** First names, say, stand as one text. */
const NAMES = /^([A-Z]\p{L}+ ){5}/u

/** What the hospital has named and written itself, which nobody translates. Its people and records are in its code. */
function textsOf({ accounts, properties }: Hospital): string[] {
  const configuration = filesIn('zanvik_config/openmrs', '.json').map(text => JSON.parse(text))
  const code = [...filesIn('sandbox/server/hospital', '.ts'), readFileSync('app/common/records/testRecords.ts', 'utf8')]
  const records = code.flatMap(file => [...file.matchAll(/(['"`])([A-Z].*?)\1/g)])
  return [
    ...textsIn([concepts, { ...medicines }, configuration, accounts]),
    ...records.flatMap(([, , text = '']) => text.split(NAMES.test(text) ? ' ' : '\\n')),
    ...String(properties['locale.allowed.list']).split(', '),
  ].filter(text => /\p{L}/u.test(text))
}

const withoutWhole = (text: string, part: string) =>
  text.replace(new RegExp(`(?<!\\p{L})${part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')}(?!\\p{L})`, 'gu'), ' ')

/** Each text by itself, seen or read aloud. */
function textsOnScreen(): string[] {
  const texts = [document.title]
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (walker.nextNode())
    if (!walker.currentNode.parentElement?.closest('script, style')) texts.push(walker.currentNode.nodeValue ?? '')
  for (const name of ['title', 'placeholder', 'aria-label', 'alt'])
    for (const element of document.querySelectorAll(`[${name}]`)) texts.push(element.getAttribute(name) ?? '')
  // Some units have blanks that hold them together.
  return texts.map(text => text.replaceAll('\u00a0', ' ').trim())
}

/** Compares the screens of one hospital in both languages. */
export class EnglishWatch {
  private readonly inEnglish = new Map<string, ReadonlySet<string>>()
  private readonly own: readonly string[]

  constructor(hospital: Hospital) {
    // The longest first: the name of a drug may hold that of a unit.
    this.own = [...new Set([...textsOf(hospital), ...SAME])].sort((one, other) => other.length - one.length)
  }

  async findings(page: Page, screen: string, language: string): Promise<string[]> {
    const texts = new Set(await page.evaluate(textsOnScreen))
    if (language === 'en') this.inEnglish.set(screen, texts)
    if (language !== 'fr') return []
    const english = this.inEnglish.get(screen) ?? new Set()
    return [...texts].filter(text => english.has(text) && this.saysMore(text)).map(text => `says "${text}" in English`)
  }

  /** Whether words remain without the hospital's own, and without numbers and names that hold some. */
  private saysMore(text: string): boolean {
    const rest = this.own.reduce((left, own) => (left.includes(own) ? withoutWhole(left, own) : left), text)
    return /\p{L}{2}/u.test(rest.replace(/\S*\d\S*/g, ''))
  }
}
