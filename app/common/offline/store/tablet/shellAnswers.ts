import { StoreFailure } from '../core/storeFailure'
import type { Answer, FailureAnswer } from './nativeObjects'

/**
 * What a call into the shell has answered. It answers nothing in several ways: with no text, the empty one, or "null".
 */
export function readAnswer<T>(answer: Answer): T {
  const value = JSON.parse(answer || 'null')
  const failure = (value as Partial<FailureAnswer> | null)?.storeFailure
  if (failure) throw new StoreFailure(failure.code, failure.message)
  return value ?? undefined
}
