/**
 * Writes to the log that a developer reads on a connected device. Of a failure only its text goes there: what came with
 * it may be about a patient.
 */
export function diagnosticLog(what: string, failure: unknown): void {
  // biome-ignore lint/suspicious/noConsole: this is the one place that writes there.
  console.warn(`${what}: ${failure instanceof Error ? failure.message : String(failure)}`)
}
