import { HttpFailure } from '../../../page/http/http'

/** The server has deleted the patient or joined her to another one. It would refuse the record, or keep it for nobody. */
export class DeletedAtServer extends HttpFailure {
  constructor(url: string, unsent: unknown) {
    super(410, 'The patient has been deleted at the server, so this was not sent', url, unsent)
  }
}
