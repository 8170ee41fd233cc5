/** What is done to the next requests of a kind. */
export interface Fault {
  /**
   * Which requests: a method, a blank, and a path with "*" for any text; a path alone stands for every method. "POST
   * *zanvikencounter"
   */
  readonly request: string
  /** How many requests it meets; all of them without a number. */
  readonly times?: number
  /** Milliseconds that the answer waits. */
  readonly delay?: number
  /** The answer waits until this has settled. */
  readonly until?: Promise<unknown>
  /** The answer given in place of the server's own. */
  readonly status?: number
  readonly body?: unknown
  readonly headers?: Readonly<Record<string, string>>
  /** The connection ends without an answer. */
  readonly cut?: boolean
  /** The request does its work first, and only then is its answer refused, cut or delayed. */
  readonly afterStoring?: boolean
}

interface Waiting {
  readonly fault: Fault
  readonly meets: RegExp
  left: number
}

function patternOf(request: string): RegExp {
  const [first = '', ...rest] = request.split(' ')
  const [method, path] = rest.length ? [first, rest.join(' ')] : ['*', first]
  const escaped = `${method} ${path}`.replace(/[.+?^${}()|[\]\\]/g, '\\$&').replaceAll('*', '.*')
  return new RegExp(`^${escaped}$`)
}

/** Trouble that tests order in advance. */
export class Faults {
  private waiting: Waiting[] = []

  /** Orders a fault; the answer takes it back. */
  add(fault: Fault): () => void {
    const entry = { fault, meets: patternOf(fault.request), left: fault.times ?? Number.POSITIVE_INFINITY }
    this.waiting.push(entry)
    return () => {
      this.waiting = this.waiting.filter(other => other !== entry)
    }
  }

  /** Keeps back the answers to such requests, until the function that it answers lets them go. */
  hold(request: string): () => void {
    let release = () => {}
    const takeBack = this.add({ request, until: new Promise<void>(done => (release = done)) })
    return () => {
      takeBack()
      release()
    }
  }

  clear(): void {
    this.waiting = []
  }

  /** The first fault ordered for this request, counted as used. */
  next(method: string, path: string): Fault | undefined {
    const found = this.waiting.find(({ meets, left }) => left > 0 && meets.test(`${method} ${path}`))
    if (found) found.left--
    return found?.fault
  }
}
