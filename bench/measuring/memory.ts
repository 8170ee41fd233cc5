/**
 * What a page and the store's worker hold after garbage collection: every object in a heap snapshot of each. That is
 * the script heap with its compiled code, the browser's own objects (elements, attached or not, with their styles and
 * layout), and every buffer and WebAssembly memory at its whole size, used or not. Not counted: the browser's own code
 * and processes, and the pixels that it has drawn.
 */
import assert from 'node:assert/strict'
import type { CDPSession, Page } from '@playwright/test'

interface Snapshot {
  readonly snapshot: { readonly meta: { readonly node_fields: string[]; readonly node_types: [string[]] } }
  /** The fields of one object after another: first its type, then its name. */
  readonly nodes: readonly number[]
  readonly strings: readonly string[]
}

const MB = 1024 * 1024
/** The least that SQLite's memory has. A snapshot that shows less has left WebAssembly out. */
const LEAST_OF_SQLITE = 8

/** The driving tool has no session for a worker, so the messages go through that of the page. */
async function snapshotOf(session: CDPSession, targetId: string): Promise<Snapshot> {
  const { sessionId } = await session.send('Target.attachToTarget', { targetId })
  const chunks: string[] = []
  await new Promise<void>((done, fail) => {
    session.on('Target.detachedFromTarget', () => fail(new Error('Page or worker has ended')))
    session.on('Target.receivedMessageFromTarget', received => {
      if (received.sessionId !== sessionId) return
      const { id, error, params } = JSON.parse(received.message)
      if (error) fail(new Error(error.message))
      else if (id) done()
      else chunks.push(params.chunk ?? '')
    })
    // It collects the garbage first.
    const message = JSON.stringify({ id: 1, method: 'HeapProfiler.takeHeapSnapshot' })
    session.send('Target.sendMessageToTarget', { sessionId, message }).catch(fail)
  })
  return JSON.parse(chunks.join(''))
}

function sizesIn({ snapshot: { meta }, nodes, strings }: Snapshot) {
  const [native, size] = [meta.node_types[0].indexOf('native'), meta.node_fields.indexOf('self_size')]
  const sizes = { scripts: 0, browser: 0, buffers: 0 }
  for (let at = 0; at < nodes.length; at += meta.node_fields.length) {
    const isBuffer = strings[Number(nodes[at + 1])]?.includes('JSArrayBufferData')
    sizes[nodes[at] !== native ? 'scripts' : isBuffer ? 'buffers' : 'browser'] += Number(nodes[at + size]) / MB
  }
  return sizes
}

/** Megabytes by the name of each part. */
export async function memoryOf(page: Page): Promise<Record<string, number>> {
  const session = await page.context().newCDPSession(page)
  const { targetInfo } = await session.send('Target.getTargetInfo')
  const { targetInfos } = await session.send('Target.getTargets')
  const [worker, ...others] = targetInfos.filter(({ type }) => type === 'worker')
  assert.ok(worker && others.length === 0, "The store's worker should be the only one")
  const ofPage = sizesIn(await snapshotOf(session, targetInfo.targetId))
  const ofStore = sizesIn(await snapshotOf(session, worker.targetId))
  await session.detach()
  assert.ok(ofStore.buffers >= LEAST_OF_SQLITE, 'The memory of SQLite was not counted')
  return {
    'page, scripts': ofPage.scripts,
    'page, elements and other objects of the browser': ofPage.browser,
    'page, buffers and WebAssembly': ofPage.buffers,
    'store, scripts and objects of the browser': ofStore.scripts + ofStore.browser,
    'store, buffers and WebAssembly': ofStore.buffers,
  }
}
