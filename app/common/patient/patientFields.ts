import type { Configurations } from '../appFramework/configurations'

/** As the clinical page has a patient, and as a registration's layout gets one. */
const FIELDS = [
  ...['uuid', 'identifier', 'primaryIdentifier', 'extraIdentifiers', 'image', 'registrationDate', 'relationships'],
  ...['name', 'givenName', 'middleName', 'familyName', 'fullNameLocal', 'gender', 'genderText', 'bloodGroupText'],
  ...['age', 'ageText', 'birthdate', 'birthdateEstimated', 'birthtime', 'address', 'dead', 'deathDate', 'causeOfDeath'],
]

export interface PatientFieldSources {
  readonly configurations: Pick<Configurations, 'patientConfig' | 'patientAttributesConfig'>
}

/** All that markup may show of a patient. Without the hospital's attributes it can't be said. */
export function isPatientField({ configurations }: PatientFieldSources, field: string): boolean {
  const types = configurations.patientConfig().personAttributeTypes ?? configurations.patientAttributesConfig()
  return !types?.length || FIELDS.includes(field) || types.some(({ name }) => name === field)
}
