/** The server has deleted the patient or joined her to another one. It would refuse the record, or keep it for nobody. */
export class DeletedAtServer extends Error {
  constructor(
    readonly url: string,
    readonly unsent: unknown,
  ) {
    super('The patient has been deleted at the server, so this was not sent')
  }
}
