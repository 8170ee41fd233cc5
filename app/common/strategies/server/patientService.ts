import type { PatientContextRecord } from '../../domain/patient/patientContextMapper'
import { hasIdentifier, hasList, isList } from '../../page/http/answers'
import type { RequestOptions } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { PatientRecord } from '../../records/patient'
import type { PatientSearchAnswer } from '../../records/patientSearch'
import type { PatientDomainService } from '../domainServices'
import type { Params, ServerServices } from './serverServices'

interface Services extends ServerServices {
  readonly sessionService: { getLoginLocationUuid(): string | null | undefined }
}

/** A row that names nobody would read as the store's answer while it is busy, and be asked for again without end. */
const isPageOfPatients = (data: unknown) =>
  hasList('pageOfResults')(data) && (data as PatientSearchAnswer['data']).pageOfResults.every(row => row?.uuid)

export class PatientService implements PatientDomainService {
  constructor(private readonly services: Services) {}

  getPatient(uuid: string) {
    return this.get<PatientRecord>(
      `${this.services.constants.openmrsUrl}/ws/rest/v1/patient/${encodeURIComponent(uuid)}`,
      { v: 'full' },
      hasIdentifier('uuid', uuid),
    )
  }

  getRelationships(patientUuid: string) {
    return this.get<Results<object>>(
      `${this.services.constants.openmrsUrl}/ws/rest/v1/relationship`,
      {
        person: patientUuid,
        v: 'full',
      },
      hasList('results'),
    )
  }

  findPatients(parameters: object) {
    return this.get<readonly object[]>(this.services.constants.sqlUrl, parameters as Params, isList)
  }

  search(query?: string, offset?: number, identifier?: string): Promise<PatientSearchAnswer> {
    const loginLocationUuid = this.services.sessionService.getLoginLocationUuid()
    const params = { q: query, startIndex: offset || 0, identifier, loginLocationUuid }
    return this.get<PatientSearchAnswer['data']>(
      `${this.services.constants.zanvikSearchUrl}/patient`,
      params,
      isPageOfPatients,
    )
  }

  /** Asks the server that the page came from. */
  getPatientContext(
    patientUuid: string,
    personAttributes: readonly string[] = [],
    patientIdentifiers: readonly string[] = [],
  ) {
    return this.get<PatientContextRecord>(
      '/openmrs/ws/rest/v1/zanvikcore/patientcontext',
      {
        patientUuid,
        personAttributes,
        patientIdentifiers,
      },
      hasIdentifier('uuid', patientUuid),
    )
  }

  private get<T>(url: string, params: Params, accepts: RequestOptions['accepts']) {
    return this.services.http.get<T>(url, { params, accepts })
  }
}
