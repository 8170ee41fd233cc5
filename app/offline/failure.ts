import { HttpFailure, NO_ANSWER } from '../common/page/http'
import type { SetupServices } from './setupServices'

type Services = Pick<SetupServices, 'constants' | 'messagingService' | 'navigation'>

/** What to tell of a failed step. Exceptions have no such text. */
export function failureText({ constants }: Pick<Services, 'constants'>, failure: unknown): string | undefined {
  if (typeof failure === 'string') return failure
  const { networkError, openmrsServerError } = constants.offlineErrorMessages
  if (failure instanceof HttpFailure) return failure.status === NO_ANSWER ? networkError : openmrsServerError
  const { data } = (failure ?? {}) as { readonly data?: unknown }
  return typeof data === 'string' ? data : undefined
}

/** Carries out the steps of a state. One that fails ends them and opens the failure dialog. */
export async function carryOut(services: Services, steps: () => Promise<unknown>): Promise<void> {
  try {
    await steps()
  } catch (failure) {
    const text = failureText(services, failure)
    if (text) services.messagingService.showMessage('error', text)
    else reportError(failure)
    await services.navigation.go('error', {}, { replace: true })
  }
}
