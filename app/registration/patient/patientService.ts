import type { RuntimeServices } from '../../common/appFramework/runtimeServices'
import type { PatientForm } from '../../common/domain/registration/patient'
import type { PatientConfig } from '../../common/domain/registration/patientConfig'
import type { PageServices } from '../../common/page/services'
import type { Envelope, Results } from '../../common/records/common'
import type { PatientProfile } from '../../common/records/patient'
import type { PatientSearchAnswer } from '../../common/records/patientSearch'
import type { PatientServiceStrategy } from '../../common/strategies/device/patients/patientServiceStrategy'
import { Constants } from '../constants'

export interface PatientQuery {
  readonly query?: string
  readonly identifier?: string
  readonly addressFieldName?: string
  readonly addressFieldValue?: string
  readonly customAttributeValue?: string
  readonly offset?: number
  readonly customAttributeFields?: readonly string[]
  readonly programAttributeFieldName?: string
  readonly programAttributeFieldValue?: string
  readonly addressSearchResultsConfig?: readonly string[]
  readonly patientSearchResultsConfig?: readonly string[]
  readonly filterOnAllIdentifiers?: boolean
}

interface Services extends Pick<PageServices, 'constants' | 'http'>, Pick<RuntimeServices, 'sessionService'> {
  readonly patientConfiguration: PatientConfig
  readonly patientServiceStrategy: PatientServiceStrategy
}

/** The address field that tells namesakes apart, under its column's name. */
export const VILLAGE = 'city_village'

/** The patients of the registration desk. */
export class PatientService {
  constructor(private readonly services: Services) {}

  search({ query, offset, customAttributeValue, customAttributeFields, ...same }: PatientQuery) {
    const params = {
      ...same,
      q: query,
      s: 'byIdOrNameOrVillage',
      customAttribute: customAttributeValue,
      startIndex: offset ?? 0,
      patientAttributes: customAttributeFields,
      loginLocationUuid: this.services.sessionService.getLoginLocationUuid(),
    }
    return this.services.patientServiceStrategy.search({ params })
  }

  /** Asks the server, since a relative may live where this device doesn't work. */
  searchByIdentifier(identifier: string): Promise<PatientSearchAnswer> {
    const { constants, http, sessionService } = this.services
    const loginLocationUuid = sessionService.getLoginLocationUuid()
    const params = { identifier, loginLocationUuid, addressSearchResultsConfig: [VILLAGE] }
    return http.get(`${constants.zanvikSearchUrl}/patient`, { params, patience: Constants.patience })
  }

  get(uuid: string) {
    return this.services.patientServiceStrategy.get(uuid)
  }

  create(patient: PatientForm) {
    return this.services.patientServiceStrategy.create(patient)
  }

  /** `edit` makes the form from the patient as she is stored when her turn to be saved has come. */
  update(uuid: string, edit: (stored: PatientProfile) => PatientForm) {
    const { patientConfiguration, patientServiceStrategy } = this.services
    return patientServiceStrategy.update(uuid, edit, patientConfiguration.attributeTypes)
  }
}

/** Suggests names and attribute values. A device has no lists of them. */
export class PatientAttributeService {
  async search(_fieldName: string, _query: string, _type: string): Promise<Envelope<Partial<Results<string>>>> {
    return { data: {} }
  }
}
