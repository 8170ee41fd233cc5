import type { PatientStateRecord } from '../../records/program'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { AttributeFormatter, type AttributeType } from '../registration/attributeFormatter'
import type { Enrolment } from './enrolment'
import type { AttributeValues } from './programAttributes'

/** Without a start the server dates it. */
interface NewState {
  readonly state: { readonly uuid: string }
  readonly startDate: string | null
}

/** An enrolment with what a person has changed of it. */
export interface ChangedEnrolment extends Pick<Enrolment, 'uuid' | 'dateEnrolled' | 'attributes'> {
  /** All as they were read, and after them a new one. */
  readonly states: readonly (PatientStateRecord | NewState)[]
  readonly patientProgramAttributes: AttributeValues
  readonly outcomeData?: { readonly uuid: string } | null
  readonly voided?: boolean
  readonly voidReason?: string
}

/** Local time with its offset, such as +0530. */
export const enrolmentDate = (date: DateValue) => DateUtil.getDateTimeInSpecifiedFormat(date, 'YYYY-MM-DDTHH:mm:ssZZ')

export class PatientProgramMapper {
  /** The request that updates an enrolment. */
  map(patientProgram: ChangedEnrolment, types: readonly AttributeType[], dateCompleted?: DateValue) {
    const {
      uuid,
      states,
      attributes,
      patientProgramAttributes,
      outcomeData,
      voided = false,
      voidReason,
    } = patientProgram
    return {
      dateEnrolled: enrolmentDate(patientProgram.dateEnrolled),
      states,
      uuid,
      dateCompleted: enrolmentDate(dateCompleted),
      outcome: outcomeData?.uuid ?? null,
      attributes: new AttributeFormatter().getMrsAttributesForUpdate(patientProgramAttributes, types, attributes),
      voided,
      ...(voidReason && { voidReason }),
    }
  }
}
