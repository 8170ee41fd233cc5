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

/** Also when the browser has none for its own databases. */
export const isForWantOfRoom = (failure: unknown) =>
  failure instanceof Error && (failure.name === 'QuotaExceededError' || ('code' in failure && failure.code === 'full'))

export function asStoreFailure(reason: unknown): StoreFailure {
  if (reason instanceof StoreFailure) return reason
  if (isForWantOfRoom(reason)) return noRoomLeft()
  return new StoreFailure(
    reason instanceof TypeError ? 'refused' : 'failed',
    reason instanceof Error ? reason.message : String(reason),
  )
}

/**
 * The trouble lies with the record: it breaks a rule of the store, such as an identifier that another patient has, or
 * lacks something that the code relies on.
 */
export const isRefusedByStore = (failure: unknown): failure is Error =>
  failure instanceof TypeError ||
  (failure instanceof Error && 'code' in failure && (failure.code === 'refused' || failure.code === IDENTIFIER_TAKEN))
