// @vitest-environment node
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { createContext, runInContext } from 'node:vm'
import { expect, it, onTestFinished, vi } from 'vitest'
import { bundle, PIECES } from './buildSettings'
import { classicScripts } from './classicScripts'

/**
 * Each test builds a tiny page into a folder of its own, then runs the built scripts in a
 * `node:vm` context with a hand-made `document`. A script that the page appends reaches
 * `head.append` as a `Tag`, where the test decides whether it arrives, fails or loads without
 * effect.
 */
interface Tag {
  readonly src: URL
  onload(): void
  onerror(): void
}

/**
 * `main.js` needs `factor` at once and `dose.js` only when `dose()` is called, so the later piece
 * leans on one that is already there. With the page's `number` 2 and `weight` 21, the dose is 21 *
 * 2 = 42.
 */
const SOURCES = {
  'index.html': '<script type="module" src="./main.js"></script>',
  'main.js':
    "import { factor } from './node_modules/factor/index.js'\nself.factor = factor\nself.dose = async () => (await import('./dose.js')).dose",
  'node_modules/factor/index.js': 'export const factor = Number(self.number)',
  'dose.js':
    "import { factor } from './node_modules/factor/index.js'\nexport const dose = Number(self.weight) * factor",
}

/** Builds and starts a page, of whose first scripts some may be `lost`. What it asks for later meets the `troubles`, one each. */
async function aPage(troubles: ((tag: Tag) => void)[], lost: readonly number[] = []) {
  const root = mkdtempSync(join(tmpdir(), 'page-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const outDir = join(root, 'built')
  mkdirSync(outDir)
  for (const [name, text] of Object.entries(SOURCES)) {
    mkdirSync(dirname(join(root, name)), { recursive: true })
    writeFileSync(join(root, name), text)
  }
  const rolldownOptions = { output: { codeSplitting: PIECES } }
  await bundle({ platform: 'device', root, outDir, plugins: [classicScripts()], rolldownOptions })

  const run = (src: URL) => {
    // The entry's script reads its own address from here and resolves the names of missing pieces
    // against it.
    document.currentScript = { src: src.href }
    runInContext(readFileSync(src, 'utf8'), page)
  }
  const arrive = (tag: Tag) => {
    run(tag.src)
    tag.onload()
  }
  // Answers only after `append` has returned, as a browser does. An `onerror` within the call
  // would come before the loader has noted its promise, and the failed promise would then stay for
  // good.
  const head = { append: (tag: Tag) => queueMicrotask(() => (troubles.shift() ?? arrive)(tag)) }
  const sources = () =>
    [...readFileSync(join(outDir, 'index.html'), 'utf8').matchAll(/src="([^"]+)"/g)].map(([, src = '']) => src)
  const querySelectorAll = () => sources().map(src => ({ src: String(new URL(src, `file://${outDir}/`)) }))
  const document = { head, currentScript: {}, createElement: () => ({}), querySelectorAll }
  const page = createContext({ document, location: {}, URL, Event, dispatchEvent: () => true, weight: 21, number: 2 })
  // The context's global object stands for the window, so what the scripts set on `self` can be
  // read from `page`.
  runInContext('self = window = globalThis', page)
  for (const [place, src] of sources().entries()) if (!lost.includes(place)) run(new URL(src, `file://${outDir}/`))
  return page as { dose(): Promise<number> }
}

it("asks again for a piece that has failed to come, or in whose place a gateway's page has come", async () => {
  // One trouble for each call: the first tag fails, the second loads but leaves no piece behind,
  // and the third finds the list empty and arrives.
  const page = await aPage([tag => tag.onerror(), tag => tag.onload()])
  await expect(page.dose()).rejects.toThrow('A part of the app could not be loaded')
  await expect(page.dose()).rejects.toThrow('A part of the app could not be loaded')
  expect(await page.dose()).toBe(42)
})

it('asks again for a first script that was lost, and begins then', async () => {
  const page = await aPage([], [0])
  // The entry starts only once the lost piece has been fetched, which is after `aPage` has
  // returned.
  await vi.waitFor(() => expect(page).toHaveProperty('factor', 2))
  expect(await page.dose()).toBe(42)
})
