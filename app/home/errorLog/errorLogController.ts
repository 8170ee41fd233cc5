import { storeOf } from '../../common/offline/store/storeOf'
import { model } from '../../common/page/model'
import type { ErrorLogRow } from '../../common/records/metadata'
import type { HomeServices } from '../homeServices'
import { type RefusedPatient, refusedPatients } from './refusedPatients'

/** A stack trace may be stored as JSON text. */
function parsed(trace: unknown): unknown {
  try {
    return JSON.parse(String(trace))
  } catch {
    return trace
  }
}

const timeOf = ({ logDateTime }: ErrorLogRow) => new Date(logDateTime).getTime()

/** What went wrong on this device and is not at the server yet. */
export class ErrorLogController {
  /** The newest first; null until they are read. */
  errorLogs: readonly ErrorLogRow[] | null = null
  refused: readonly RefusedPatient[] = []
  hasFailed = false

  constructor(
    private readonly services: Pick<
      HomeServices,
      'androidDbService' | 'eventQueue' | 'offlineDbService' | 'offlineService' | 'spinner'
    >,
  ) {
    model(this, { services: false })
  }

  start(): void {
    void this.load()
  }

  async load(): Promise<void> {
    this.hasFailed = false
    try {
      const { spinner } = this.services
      this.refused = await spinner.forPromise(refusedPatients(this.services))
      const rows = await spinner.forPromise(storeOf(this.services).getAllLogs())
      this.errorLogs = rows
        .map(row => ({ ...row, stackTrace: parsed(row.stackTrace) }))
        .sort((one, other) => timeOf(other) - timeOf(one))
    } catch (failure) {
      this.hasFailed = true
      reportError(failure)
    }
  }
}
