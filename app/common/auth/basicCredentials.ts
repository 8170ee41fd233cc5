/** Value of the header that logs a user in. Servers read one byte for each character; texts beyond that go as UTF-8. */
export function basicCredentials(...parts: readonly (string | undefined)[]): string {
  const text = parts.filter(part => part !== undefined).join(':')
  const isOneByteEach = [...text].every(character => character <= '\xff')
  return `Basic ${btoa(isOneByteEach ? text : String.fromCharCode(...new TextEncoder().encode(text)))}`
}
