import type { Answer } from './nativeObjects'

/**
 * What a call into the shell has answered. It answers nothing in several ways: with no text, the empty one, or "null".
 */
export const readAnswer = <T>(answer: Answer): T => JSON.parse(answer || 'null') ?? undefined

export const readList = <T>(answer: Answer): readonly T[] => readAnswer<readonly T[] | undefined>(answer) ?? []

/** A record as the shell takes it. */
export const json = (value: unknown): string => JSON.stringify(value ?? null)

/** Whether the shell does what it is asked: of a failure it tells no more. */
export function succeeds(call: () => unknown): boolean {
  try {
    call()
    return true
  } catch {
    return false
  }
}
