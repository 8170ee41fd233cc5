import type { Consultation } from '../../common/domain/consultation/consultation'
import { model } from '../../common/page/model'
import type { PageSession } from '../../common/page/session'

/** The consultation of the open patient, for as long as her dashboard is. Every save puts a new one in its place. */
export class ConsultationHolder {
  /** The route of the board that was shown last. */
  lastConsultationTabUrl: string | undefined = undefined
  /** The dashboard's sections were read before the last save. */
  dashboardDirty = false
  /** The open board was made for the consultation before the last save, and what it takes in would be lost. */
  isBoardStale = false

  constructor(public current: Consultation) {
    model(this)
  }

  /** Goes on with another state of the consultation, at the template that was open. */
  show(read: Consultation): void {
    const { postSaveHandler, preSaveHandler, shownLast } = this.current
    this.current = Object.assign(read, { postSaveHandler, preSaveHandler, shownLast })
  }

  replace(saved: Consultation): void {
    const { postSaveHandler } = this.current
    this.show(saved)
    this.dashboardDirty = true
    this.isBoardStale = true
    postSaveHandler.fire()
  }

  /** Keeps the page told of unsaved edits. */
  reportTo(session: Pick<PageSession, 'watchForm'>): () => void {
    return session.watchForm(() => this.current.isEdited)
  }
}
