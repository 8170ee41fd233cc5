/*
 * Loads a patient's laboratory results and works out the settings by which they are shown. The
 * inputs' params are laid over the defaults whenever the settings are read, and both the query and
 * the number of visits to announce come from that merged object. Two plain functions decide which
 * lines of an accession stay and which results count as one.
 */
import type { ResultLine } from '../../domain/results/labAccessions'
import type { Titled } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import type { LabResultQuery } from '../../strategies/domainServices'
import type { Heading } from '../frame/ControlCard'
import type { Uses } from '../frame/services'

/**
 * The title and its translation key are separate defaults, so params that replace one leave the
 * other standing.
 */
const DEFAULTS = {
  numberOfVisits: 1,
  showChart: true,
  showTable: true,
  showNormalLabResults: true,
  showAccessionNotes: true,
  showDetailsButton: true,
  noLabOrdersMessage: 'NO_LAB_ORDERS_FOR_PATIENT_MESSAGE_KEY',
  title: 'Lab Investigations',
  translationKey: 'LAB_INVESTIGATIONS_KEY',
}

export type LabSettings = typeof DEFAULTS & LabResultQuery & Titled

/** A line of an accession, with what the server tells of a test. */
export interface LabLine extends ResultLine {
  readonly result?: string | null
  readonly abnormal?: boolean | null
  readonly referredOut?: boolean | null
  readonly minNormal?: number | null
  readonly maxNormal?: number | null
  readonly testUnitOfMeasurement?: string | null
  readonly uploadedFileName?: string | null
  readonly notes?: string | null
  readonly provider?: string | null
  readonly accessionNotes?: readonly { readonly text?: string; readonly providerName?: string }[] | null
  /**
   * Set on a panel's head. shownLines then judges the head by these tests and not by its own flag,
   * so a head with an empty list goes when normal results are left out.
   */
  readonly tests?: readonly LabLine[]
}

/** A panel's head stays for as long as one of its tests does. */
export const shownLines = (
  accession: readonly LabLine[],
  { showNormalLabResults }: Pick<LabSettings, 'showNormalLabResults'>,
) => accession.filter(line => showNormalLabResults || (line.tests ?? [line]).some(({ abnormal }) => abnormal))

/** The laboratory's system writes these two words where it has no result. */
export const isValidResult = (result: unknown) =>
  !['', 'undefined', 'null'].includes(String(result).trim().toLowerCase())

export class LabResultsController {
  readonly results = new Load(
    () => {
      const { patientUuid, numberOfVisits, visitUuids, initialAccessionCount, latestAccessionCount } = this.settings
      // What concerns display alone, such as showChart, stays out of the query.
      const query = { patientUuid, numberOfVisits, visitUuids, initialAccessionCount, latestAccessionCount }
      return this.services.labOrderResultService.getAllForPatient(query)
    },
    ({ labAccessions, tabular }) => !labAccessions.length && !tabular.hasOrders(),
  )

  constructor(
    private readonly services: Uses<'labOrderResultService' | 'offlineService'>,
    readonly inputs: Heading & {
      readonly params?: Partial<LabSettings> | null
      /** Stands above the results. */
      readonly remark?: string
    },
  ) {}

  get settings(): LabSettings {
    // Params of null add nothing, but a key that is present with the value undefined does replace
    // its default.
    return { ...DEFAULTS, ...this.inputs.params }
  }

  /** A device answers the results of all visits. */
  get latestVisits(): number | undefined {
    const { numberOfVisits, visitUuids } = this.settings
    // An empty list of visits counts as none: online, [] with numberOfVisits 1 gives 1, while one
    // named visit gives undefined.
    return visitUuids?.length || this.services.offlineService.isOfflineApp() ? undefined : numberOfVisits
  }
}
