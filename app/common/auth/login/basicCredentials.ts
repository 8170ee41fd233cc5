export interface Credentials {
  readonly username: string
  readonly password: string
  readonly oneTimePassword?: string
}

/** Value of the header that logs a user in. Servers read one byte for each character; texts beyond that go as UTF-8. */
export function basicCredentials({ username, password, oneTimePassword }: Credentials): string {
  const text = oneTimePassword ? `${username}:${password}:${oneTimePassword}` : `${username}:${password}`
  const isOneByteEach = [...text].every(character => character <= '\xff')
  return `Basic ${btoa(isOneByteEach ? text : String.fromCharCode(...new TextEncoder().encode(text)))}`
}
