import { setTimeout as pause } from 'node:timers/promises'
import type { SandboxServer } from '../../sandbox/server'
import type { Fault } from '../../sandbox/server/control/faults'
import { Dice } from '../../sandbox/server/hospital/seed'
import { factsOfPost } from './comparison'
import type { Story } from './story'
import { PACKAGED, type TabletShell } from './tablet'

type Trouble = Pick<Fault, 'cut' | 'status' | 'body' | 'afterStoring' | 'delay'>

/**
 * How often each kind of request meets trouble. One failed download ends a whole run, and a first synchronisation needs
 * hundreds.
 */
const TROUBLED = { login: 0, post: 0.4, record: 0.1, download: 0.004 }

/** A device gives a post that nobody has answered ten seconds, and then asks whether it has arrived. */
const LONGEST_WAY = 8500
/** In milliseconds: by then a busy machine has read what a killed browser has sent. */
const LAST_WORDS = 500

type RequestKind = keyof typeof TROUBLED

function kindOf(method: string, path: string, isFilling: boolean): RequestKind {
  if (/\/v1\/(session|user|provider)\b/.test(path)) return 'login'
  if (method === 'POST') return 'post'
  return !isFilling && /\/v1\/(zanvikcore\/zanvikencounter|encounter|patient|visit)\//.test(path)
    ? 'record'
    : 'download'
}

const delayOf = (dice: Dice) => (dice.chance(0.15) ? dice.number(400, 2000) : dice.number(20, 400))

const PAGE = '<!doctype html><title>Maintenance</title><h1>Back in a moment</h1>'

export const TROUBLES: readonly ((dice: Dice) => Trouble)[] = [
  () => ({ cut: true }),
  () => ({ cut: true, afterStoring: true }),
  dice => ({ cut: true, afterStoring: true, delay: delayOf(dice) }),
  dice => ({ delay: delayOf(dice) }),
  dice => ({ delay: delayOf(dice), afterStoring: true }),
  () => ({ status: 200, body: PAGE }),
  () => ({ status: 200, body: PAGE, afterStoring: true }),
  () => ({ status: 401 }),
  () => ({ status: 409 }),
  () => ({ status: 500 }),
  () => ({ status: 500, afterStoring: true }),
]

/** The way between device and server. What it does to the n-th request of a kind depends on the seed alone. */
export class Network {
  weather: 'filling' | 'working' | 'calm' = 'filling'
  troubles = 0
  /** Hears of each request before the server does, and can hold it up. */
  onRequest: ((kind: RequestKind) => unknown) | undefined
  private readonly counts = new Map<RequestKind, number>()
  private readonly underWay = new Set<Promise<unknown>>()

  constructor(
    private readonly seed: number,
    private readonly server: SandboxServer,
    private readonly shell: TabletShell,
    private readonly story: Story,
    /** There is somebody who logs in again: else a 401 says only that a right is missing. */
    private readonly endsSessions: boolean,
  ) {}

  fetch(request: Request, connection: unknown): Promise<Response> {
    const answer = this.carry(request, connection).finally(() => this.underWay.delete(answer))
    this.underWay.add(answer)
    return answer
  }

  /** Waits until the server has done with everything that was sent to it. */
  async settle(): Promise<void> {
    await pause(LAST_WORDS)
    await Promise.allSettled(this.underWay)
  }

  private async carry(request: Request, connection: unknown): Promise<Response> {
    const { method, url, headers } = request
    const { pathname } = new URL(url)
    // What a tablet has itself meets no trouble on the way.
    if (pathname === '/native') return this.shell.answer(request)
    if (pathname.startsWith(PACKAGED)) return this.server.app.fetch(request, connection as object)
    const start = performance.now()
    const kind = kindOf(method, pathname, this.weather === 'filling')
    // Read at once: what has left the device arrives, even if the device is gone by then.
    const body = method === 'POST' ? await request.text() : undefined
    await this.onRequest?.(kind)
    const trouble = this.troubleFor(kind)
    const isDelayed = trouble?.delay && !trouble.afterStoring
    if (isDelayed) await pause(trouble.delay)
    const isLost = method === 'POST' && performance.now() - start > LONGEST_WAY
    const isLoggedOut = this.endsSessions && trouble?.status === 401
    if (isLoggedOut) this.server.hospital.sessions.clear()
    const fault = isLost ? { cut: true } : isDelayed || isLoggedOut ? undefined : trouble
    if (fault) this.server.faults.add({ ...fault, request: `${method} ${pathname}`, times: 1 })
    const answer = await this.server.app.fetch(new Request(url, { method, headers, body }), connection as object)
    if (kind === 'post' || kind === 'record') this.tell(`${method} ${pathname}`, body, fault ?? trouble, answer.status)
    return answer
  }

  private tell(request: string, body: string | undefined, trouble: Trouble | undefined, status: number): void {
    const facts = body?.startsWith('{') ? factsOfPost({ path: request, body: JSON.parse(body) }) : []
    const said = facts.map(({ subject, change }) => `${subject} ${change}`).join(', ')
    this.story.tell(`${request} ${status} ${trouble ? JSON.stringify(trouble) : ''} ${said}`)
  }

  private troubleFor(kind: RequestKind): Trouble | undefined {
    const number = (this.counts.get(kind) ?? 0) + 1
    this.counts.set(kind, number)
    const dice = new Dice(`${kind} ${number}`, this.seed)
    if (this.weather === 'calm' || !dice.chance(TROUBLED[kind])) return undefined
    this.troubles++
    return dice.pick(TROUBLES)(dice)
  }
}
