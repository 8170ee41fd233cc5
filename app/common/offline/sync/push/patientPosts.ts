import { failureStatus, NO_ANSWER } from '../../../page/http'
import type { OfflineService } from '../../offlineService'

const POSTS = 'patientEventsInProgress'

interface Services {
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem'>
}

const read = ({ offlineService }: Services) => offlineService.getItem<readonly number[]>(POSTS) ?? []

/** Notes a post before it begins. One that is noted twice was begun before, and nobody knows what became of it. */
export const notePost = (services: Services, id: number): void => services.offlineService.setItem(POSTS, [...read(services), id])

export const wasPostedBefore = (services: Services, id: number): boolean => read(services).filter(noted => noted === id).length > 1

export const forgetPosts = (services: Services, id: number): void =>
  services.offlineService.setItem(
    POSTS,
    read(services).filter(noted => noted !== id),
  )

/** The event has got a new number, as it does when it moves to the error queue. */
export const renumberPosts = (services: Services, from: number, to: number): void =>
  services.offlineService.setItem(
    POSTS,
    read(services).map(noted => (noted === from ? to : noted)),
  )

/** Without an answer, or after a failure inside the server, a record may have been stored all the same. */
export const mayBeStored = (failure: unknown): boolean => {
  const status = failureStatus(failure)
  return status === NO_ANSWER || (status ?? 0) >= 500
}
