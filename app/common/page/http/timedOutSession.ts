/** Stands in the server's page, whose other words differ from version to version. */
export const TIMED_OUT = 'Session timed out'

interface Answer {
  readonly status: number
  readonly data: unknown
}

/** Whether the server says that the browser's session has expired. It says so before it looks at the request. */
export async function hasTimedOut({ status, data }: Answer): Promise<boolean> {
  if (status !== 401 && status !== 403) return false
  const text = data instanceof Blob ? await data.text() : data
  return typeof text === 'string' && text.includes(TIMED_OUT)
}
