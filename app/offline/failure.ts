import { isForWantOfRoom } from '../common/offline/store/core/storeFailure'
import { failureStatus, HttpFailure, NO_ANSWER } from '../common/page/http/http'
import { serverMessage } from '../common/page/http/httpErrors'
import { BrokenFile } from '../common/util/brokenFile'
import type { SetupServices } from './setupServices'

type Services = Pick<SetupServices, 'constants' | 'messagingService' | 'navigation'>

/**
 * What to tell of a failed step. No error log is kept yet, so an exception is shown with all that an administrator
 * needs.
 */
export function failureText({ constants }: Pick<Services, 'constants'>, failure: unknown): string {
  const { networkError, openmrsServerError } = constants.offlineErrorMessages
  if (isForWantOfRoom(failure)) return 'SETUP_NO_ROOM_KEY'
  // For want of a right the server refuses what it has: nobody should look for a fault of the server or the network.
  if (failureStatus(failure) === 403) return serverMessage(failure as HttpFailure) || openmrsServerError
  if (failure instanceof HttpFailure) return failure.status === NO_ANSWER ? networkError : openmrsServerError
  if (failure instanceof BrokenFile) return String(failure)
  if (failure instanceof Object && 'data' in failure && typeof failure.data === 'string') return failure.data
  return (failure instanceof Error && failure.stack) || String(failure)
}

/** The page is on its way to the login, which says why. */
export const hasEndedSession = (failure: unknown) => failureStatus(failure) === 401

export function tellFailure(services: Services, failure: unknown): void {
  services.messagingService.showMessage('error', failureText(services, failure))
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
