/** Identifier of a record made on the device: the third group begins with "4", the others are free. */
export function generateUuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  const digits = Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
  return [
    digits.slice(0, 8),
    digits.slice(8, 12),
    `4${digits.slice(13, 16)}`,
    digits.slice(16, 20),
    digits.slice(20),
  ].join('-')
}
