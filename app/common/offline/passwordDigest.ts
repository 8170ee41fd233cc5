import { keccak_512 } from '@noble/hashes/sha3.js'
import type { PasswordDigest } from '../records/user'

/** Keccak as it was before it became a standard: the later SHA3-512 pads otherwise and gives another value. */
export function passwordDigest(password: string): PasswordDigest {
  const bytes = keccak_512(new TextEncoder().encode(password))
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  return {
    words: Array.from({ length: bytes.length / 4 }, (_, index) => view.getInt32(index * 4)),
    sigBytes: bytes.length,
  }
}
