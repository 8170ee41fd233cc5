import { hasList } from '../../page/http/answers'
import type { Results } from '../../records/common'
import type { DateValue } from '../../util/dates/dateUtil'
import type { TemplateConcept } from '../frame/conceptNames'
import type { Uses } from '../frame/services'

/** The top observation of a template that was filled in. */
export interface FilledForm {
  readonly uuid: string
  readonly encounterUuid: string
  readonly obsDatetime: DateValue
  readonly concept: TemplateConcept & { readonly uuid: string; readonly displayString: string }
}

/** Known to the server only. */
export class VisitFormService {
  constructor(private readonly services: Uses<'constants' | 'http'>) {}

  formData(patient: string, numberOfVisits?: number, conceptNames?: readonly string[], patientProgramUuid?: string) {
    const params = {
      s: 'byPatientUuid',
      patient,
      numberOfVisits,
      v: 'visitFormDetails',
      conceptNames,
      patientProgramUuid,
    }
    return this.services.http.get<Results<FilledForm>>(this.services.constants.formDataUrl, {
      params,
      accepts: hasList('results'),
    })
  }
}
