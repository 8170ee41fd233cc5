/** Why a session could not begin or go on. `reason` is a text, or the key of one, to be shown as it is. */
export class SessionFailure extends Error {
  override readonly name = 'SessionFailure'

  constructor(
    readonly reason: string,
    /** The server has not said whether name and password are right. */
    readonly isUnheard = false,
  ) {
    super(reason)
  }
}
