import { EventEmitter, once } from 'node:events'
import type { Readable, Writable } from 'node:stream'

/**
 * Chromium's debugging protocol: JSON texts, each ended by a zero byte. Each answer is emitted under the id of its
 * command.
 */
export class DevToolsPipe extends EventEmitter {
  private lastId = 0
  private unread = ''

  constructor(
    private readonly commands: Writable,
    answers: Readable,
  ) {
    super()
    this.setMaxListeners(Number.POSITIVE_INFINITY)
    answers.setEncoding('utf8').on('data', (text: string) => {
      const messages = (this.unread + text).split('\0')
      this.unread = messages.pop() ?? ''
      for (const message of messages.map(one => JSON.parse(one))) this.emit(String(message.id), message)
    })
  }

  async send(method: string, params: object, sessionId?: string) {
    const id = ++this.lastId
    this.commands.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    const [{ result, error }] = await once(this, String(id))
    if (error) throw new Error(`${method}: ${error.message}`)
    return result
  }
}

/**
 * A window that can be frozen. Playwright keeps each of its own in the foreground, where the order to freeze is ignored
 * without a word.
 */
export async function plainWindow(pipe: DevToolsPipe, address: string) {
  const { targetId } = await pipe.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true })
  const send = (method: string, params: object = {}) => pipe.send(method, params, sessionId)
  await send('Page.navigate', { url: address })
  const evaluate = async (expression: string) => {
    const { result, exceptionDetails } = await send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) throw new Error(result.description)
    return result.value
  }
  await evaluate(
    `document.readyState === 'complete' || new Promise(loaded => addEventListener('load', () => loaded()))`,
  )
  return { evaluate, setState: (state: 'frozen' | 'active') => send('Page.setWebLifecycleState', { state }) }
}
