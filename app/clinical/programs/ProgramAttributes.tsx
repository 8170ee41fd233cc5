import { AttributeTypes } from '../../common/attributeTypes/AttributeTypes'
import type { Fact } from '../../common/displayControls/programs/Facts'
import type { Enrolment } from '../../common/domain/programs/enrolment'
import {
  getProgramAttributesMap,
  getValueForAttributeType,
  withSavedAnswer,
} from '../../common/domain/programs/programAttributes'
import type { AttributeTypeRecord } from '../../common/domain/registration/attributeTypeMapper'
import type { EnrolmentDraft } from './enrolmentRow'

/** One line for each type, empty where the enrolment has no value. */
export function attributeFacts({ attributes }: Enrolment, types: readonly AttributeTypeRecord[]): Fact[] {
  const values = getProgramAttributesMap(attributes, types)
  return types.map(type => [type.description, getValueForAttributeType(values, type)])
}

/** The inputs for the attributes of an enrolment that is edited. */
export const ProgramAttributes = ({ draft, types }: { draft: EnrolmentDraft; types: readonly AttributeTypeRecord[] }) =>
  types.map(type => (
    <AttributeTypes
      key={type.uuid}
      id={`${draft.enrolment.uuid}-${type.uuid}`}
      targetModel={draft.patientProgramAttributes}
      attribute={withSavedAnswer(type, draft.enrolment.attributes)}
    />
  ))
