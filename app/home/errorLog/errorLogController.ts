import { storeOf } from '../../common/offline/store/storeOf'
import { Load } from '../../common/page/load/load'
import type { ErrorLogRow } from '../../common/records/metadata'
import type { HomeServices } from '../homeServices'
import { type Refused, refusedPatients } from './refusedPatients'

/** A stack trace may be stored as JSON text. */
function parsed(trace: unknown): unknown {
  try {
    return JSON.parse(String(trace))
  } catch {
    return trace
  }
}

const timeOf = ({ logDateTime }: ErrorLogRow) => new Date(logDateTime).getTime()

interface Found {
  /** The newest first. */
  readonly errorLogs: readonly ErrorLogRow[]
  readonly refused: Refused
}

const isNothing = ({ errorLogs, refused: { isMoreElsewhere, patients } }: Found) =>
  errorLogs.length + patients.length === 0 && !isMoreElsewhere

/** What went wrong on this device and is not at the server yet. */
export class ErrorLogController {
  readonly errors = new Load(() => this.services.spinner.forPromise(this.read()), isNothing)

  constructor(
    private readonly services: Pick<
      HomeServices,
      'androidDbService' | 'eventQueue' | 'offlineDbService' | 'offlineService' | 'spinner'
    >,
  ) {}

  start(): void {
    void this.errors.run()
  }

  private async read(): Promise<Found> {
    const refused = await refusedPatients(this.services)
    const rows = await storeOf(this.services).getAllLogs()
    const errorLogs = rows
      .map(row => ({ ...row, stackTrace: parsed(row.stackTrace) }))
      .sort((one, other) => timeOf(other) - timeOf(one))
    return { errorLogs, refused }
  }
}
