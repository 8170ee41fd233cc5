/** What no screen may show. Each function answers one line for each thing that is wrong. */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import type axe from 'axe-core'

/** Every page that is loaded reads it anew, and its readable form is more than twice as long. */
const AXE = readFileSync('node_modules/axe-core/axe.min.js', 'utf8')

export const SIZES = [
  { width: 800, height: 1280 },
  { width: 1280, height: 800 },
] as const

const BARE_KEY = /\b[A-Z][A-Z\d]*(?:_[A-Z\d]+)+\b/g
const RAW_VALUE = /\b(?:undefined|null|NaN|Invalid Date)\b|\[object \w+\]|\{\{.*?\}\}/g

/** All that is seen or read aloud. */
function wordsOnScreen(): string {
  const attributes = ['title', 'placeholder', 'aria-label', 'alt'].flatMap(name =>
    [...document.querySelectorAll(`[${name}]`)].map(element => element.getAttribute(name)),
  )
  const values = [...document.querySelectorAll<HTMLInputElement>('input:not([type=radio], [type=checkbox]), textarea')]
  // biome-ignore lint/performance/useDomNodeTextContent: what counts is what is seen.
  return [document.title, document.body.innerText, ...attributes, ...values.map(({ value }) => value)].join('\n')
}

export const rawWordsIn = (text: string) =>
  [...new Set([...(text.match(BARE_KEY) ?? []), ...(text.match(RAW_VALUE) ?? [])])].map(word => `shows "${word}"`)

export async function wordFindings(page: Page): Promise<string[]> {
  const hasWords = /\p{L}{3}/u.test(await page.locator('body').innerText())
  return [...rawWordsIn(await page.evaluate(wordsOnScreen)), ...(hasWords ? [] : ['has no words'])]
}

export async function widthFindings(page: Page): Promise<string[]> {
  // Charts follow a new width a frame later.
  const excess = await page.evaluate(async () => {
    const { documentElement } = document
    const excess = () => documentElement.scrollWidth - documentElement.clientWidth
    for (let frames = 0; frames < 20 && excess() > 0; frames++) await new Promise(requestAnimationFrame)
    return excess()
  })
  return excess > 0 ? [`scrolls sideways by ${excess} at a width of ${page.viewportSize()?.width}`] : []
}

export async function accessFindings(page: Page): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(AXE)
  return page.evaluate(async () => {
    // What is still fading in has another contrast.
    for (const animation of document.getAnimations())
      if (animation.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY) animation.finish()
    const checker: typeof axe = Reflect.get(window, 'axe')
    const { violations } = await checker.run({ iframes: false, preload: false, resultTypes: ['violations'] })
    return violations.map(
      ({ id, nodes }) => `${id} (${nodes.length}): ${nodes[0]?.html.slice(0, 160)} ${nodes[0]?.failureSummary}`,
    )
  })
}
