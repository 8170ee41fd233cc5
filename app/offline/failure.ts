import { failureStatus, HttpFailure, NO_ANSWER } from '../common/page/http'
import type { SetupServices } from './setupServices'

type Services = Pick<SetupServices, 'constants' | 'messagingService' | 'navigation'>

/** What to tell of a failed step. Exceptions have no such text. */
export function failureText({ constants }: Pick<Services, 'constants'>, failure: unknown): string | undefined {
  const { networkError, openmrsServerError } = constants.offlineErrorMessages
  if (failure instanceof HttpFailure) return failure.status === NO_ANSWER ? networkError : openmrsServerError
  const text = failure instanceof Object && 'data' in failure ? failure.data : failure
  return typeof text === 'string' ? text : undefined
}

/** The page is on its way to the login, which says why. */
export const hasEndedSession = (failure: unknown) => failureStatus(failure) === 401

export function tellFailure(services: Services, failure: unknown): void {
  const text = failureText(services, failure)
  if (text) services.messagingService.showMessage('error', text)
  else reportError(failure)
}

/** Carries out the steps of a state. One that fails ends them and opens the failure dialog. */
export async function carryOut(services: Services, steps: () => Promise<unknown>): Promise<void> {
  try {
    await steps()
  } catch (failure) {
    if (hasEndedSession(failure)) return
    tellFailure(services, failure)
    await services.navigation.go('error', {}, { replace: true })
  }
}
