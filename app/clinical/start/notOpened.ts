import { NotOnDevice } from '../../common/util/calls/notOnDevice'

/** Thrown by a step of a state that cannot open for a reason that is nobody's fault. The person is told `sentence`. */
export class NotOpened extends NotOnDevice {
  constructor(readonly sentence: string) {
    super(sentence)
  }
}

/** For `catch`: says what it is that the device lacks. */
export const saying =
  (sentence: string) =>
  (failure: unknown): never => {
    throw failure instanceof NotOnDevice ? new NotOpened(sentence) : failure
  }
