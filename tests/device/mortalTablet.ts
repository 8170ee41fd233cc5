import { AsyncLocalStorage } from 'node:async_hooks'
import { asFunction } from 'awilix'
import { memoryDatabases } from '../../app/common/offline/store/core/memoryDatabases'
import { AndroidDbService } from '../../app/common/offline/store/tablet/androidDbService'
import type { NativeObjects } from '../../app/common/offline/store/tablet/nativeObjects'
import { PageLocks } from '../../app/common/util/calls/locks'
import { nativeObjects } from '../../sandbox/tablet/nativeObjects'
import { aDevice, type DevicePage } from './testDevice'

const never = new Promise<never>(() => undefined)

type IsCounted = (method: string) => boolean

/** The app's process, from one start to its death. */
class Life {
  private calls = 0
  private isCounted: IsCounted = () => true
  private lastCall = Number.POSITIVE_INFINITY
  private isOver = false
  private die = (): void => undefined
  private readonly ownLocks = new PageLocks()
  readonly death = new Promise<void>(resolve => {
    this.die = resolve
  })

  /** Those of a dead process are free, and it gets no others. */
  get locks(): Pick<PageLocks, 'request'> {
    return this.isOver ? { request: () => never } : this.ownLocks
  }

  endAfter(calls: number, isCounted: IsCounted): void {
    this.lastCall = this.calls + calls
    this.isCounted = isCounted
  }

  call<T>(method: string, work: () => T): T {
    if (!this.isOver && !this.isCounted(method)) return work()
    if (this.calls === this.lastCall) {
      this.isOver = true
      this.die()
      throw new Error('The app is dead')
    }
    this.calls++
    return work()
  }

  /** A dead process never hears of an answer. */
  hear = (answer: unknown): unknown =>
    answer instanceof Promise ? answer.finally(() => (this.isOver ? never : undefined)) : answer
}

/** The same object, with something around each call. */
const around = <T extends object>(target: T, wrap: (call: () => unknown, method: string) => unknown): T =>
  new Proxy(target, {
    get: (_, name) => {
      const member: unknown = Reflect.get(target, name)
      return typeof member === 'function'
        ? (...args: unknown[]) => wrap(() => Reflect.apply(member, target, args), String(name))
        : member
    },
  })

/**
 * A tablet whose app can be killed between any two calls of its shell. What was stored by then is there at the next
 * start.
 */
export async function aMortalTablet(options: Parameters<typeof aDevice>[0] = {}) {
  const databases = await memoryDatabases()
  const shell = nativeObjects(databases)
  const present = new AsyncLocalStorage<Life>()
  let latest = new Life()
  Object.defineProperty(navigator, 'locks', {
    configurable: true,
    get: () => (present.getStore() ?? latest).locks,
  })

  const androidDbService = ({ constants, eventLogService, offlineService }: DevicePage) => {
    const life = latest
    const objects = Object.entries(shell).map(([name, object]) => [
      name,
      around(object, (call, method) => life.call(method, call)),
    ])
    const store = new AndroidDbService({
      ...(Object.fromEntries(objects) as NativeObjects),
      constants,
      eventLogService,
      offlineService,
    })
    return around(store, call => life.hear(call()))
  }
  const device = await aDevice({
    ...options,
    platform: 'android',
    services: [...(options.services ?? []), { androidDbService: asFunction(androidDbService).singleton() }],
  })

  return {
    databases,
    device,
    /** Answers what the work tells, unless the app dies before that, in place of the call that follows these. */
    async dyingAfter<T>(
      calls: number,
      work: (page: DevicePage) => Promise<T>,
      isCounted: IsCounted = () => true,
    ): Promise<{ answer: T } | undefined> {
      const life = latest
      const page = device.openPage()
      life.endAfter(calls, isCounted)
      const told = present.run(life, () => work(page).then(answer => ({ answer })))
      const ended = await Promise.race([told, life.death])
      latest = new Life()
      // Whoever starts the app again finds what it had reserved free.
      device.time = new Date(device.time.getTime() + 11_000)
      return ended || undefined
    },
  }
}
