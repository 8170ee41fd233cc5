/** Another patient has the primary identifier already. */
export const IDENTIFIER_TAKEN = 201

/**
 * Why the store did not do as it was asked. Nothing of the call was stored. Code tests `code`; `message` is for the
 * log.
 */
export class StoreFailure extends Error {
  override readonly name = 'StoreFailure'
  readonly isOfflineApp = true

  constructor(
    /** `full`: the device has no room left. `refused`: the record breaks a rule of its table. */
    readonly code: 'full' | 'refused' | 'failed' | typeof IDENTIFIER_TAKEN,
    message: string,
  ) {
    super(message)
  }
}

export const noRoomLeft = () => new StoreFailure('full', 'There is no room left on this device. Nothing was changed.')

export const identifierTaken = (identifier: string) =>
  new StoreFailure(
    IDENTIFIER_TAKEN,
    `Patient failed to validate with reason: Identifier ${identifier} is already in use by another patient`,
  )

export function asStoreFailure(reason: unknown): StoreFailure {
  if (reason instanceof StoreFailure) return reason
  if (reason instanceof Error && reason.name === 'QuotaExceededError') return noRoomLeft()
  return new StoreFailure('failed', reason instanceof Error ? reason.message : String(reason))
}
