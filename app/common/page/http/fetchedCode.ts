/** The online client fetches pieces of its code when they are first needed, from a server that may be gone by then. */
import { platform } from '../../util/platform'
import { DEFAULT_PATIENCE, HttpFailure, NO_ANSWER } from './http'

export class CodeNotFetched extends HttpFailure {
  constructor() {
    super(NO_ANSWER, undefined, 'the server of the program')
  }
}

/** The words of the browsers. Any other failure is one of the code itself. */
const NOT_FETCHED = /dynamically imported module|Importing a module script failed/

/** For the promise of an `import()`: it fails like any request without an answer. */
export async function fetchedCode<T>(code: Promise<T>): Promise<T> {
  if (platform !== 'web') return code
  let timer: ReturnType<typeof setTimeout> | undefined
  const givenUp = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new CodeNotFetched()), DEFAULT_PATIENCE)
  })
  try {
    return await Promise.race([code, givenUp])
  } catch (failure) {
    throw NOT_FETCHED.test(String(failure)) ? new CodeNotFetched() : failure
  } finally {
    clearTimeout(timer)
  }
}
