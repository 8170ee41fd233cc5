export interface Credentials {
  readonly username: string
  readonly password: string
  readonly oneTimePassword?: string
}

/** Value of the header that logs a user in. Servers read names and passwords as UTF-8. */
export function basicCredentials({ username, password, oneTimePassword }: Credentials): string {
  const text = oneTimePassword ? `${username}:${password}:${oneTimePassword}` : `${username}:${password}`
  return `Basic ${btoa(String.fromCharCode(...new TextEncoder().encode(text)))}`
}
