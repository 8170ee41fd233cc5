import { attributeFormats } from '../../common/domain/registration/attributeFormatter'
import type { AttributeTypeRecord } from '../../common/domain/registration/attributeTypeMapper'
import type { PatientForm } from '../../common/domain/registration/patient'
import type { RegistrationServices } from '../registrationServices'

/** The configuration names an answer by its full name. */
function defaultOf({ format, answers }: AttributeTypeRecord, value: unknown): unknown {
  const answer =
    format === attributeFormats.concept && answers.find(({ fullySpecifiedName }) => fullySpecifiedName === value)
  return answer ? { conceptUuid: answer.conceptId, value: answer.fullySpecifiedName } : value
}

/** A new patient, with what the hospital assumes until the clerk knows better. */
export function prefilledPatient({ patient: patients, settings }: RegistrationServices): PatientForm {
  const { descriptor, patientConfiguration, addressLevels, loggedInLocation } = settings
  const patient = patients.create()
  const { defaults = {} } =
    descriptor.getConfigValue<{ defaults?: Record<string, unknown> }>('patientInformation') ?? {}
  for (const type of patientConfiguration.attributeTypes)
    if (Object.hasOwn(defaults, type.name)) patient[type.name] = defaultOf(type, defaults[type.name])
  const levelNames = descriptor.getConfigValue<readonly string[]>('prepopulateFields') ?? []
  for (const { name, addressField } of addressLevels)
    if (loggedInLocation && levelNames.includes(name)) patient.address[addressField] = loggedInLocation[addressField]
  return patient
}
