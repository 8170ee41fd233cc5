import { conceptUuid } from './dictionary'
import { defaultEncounterType } from './registry'

/** The server's global properties, as the texts that it keeps. */
export const newProperties = (): Record<string, string> => ({
  allowMultipleLoginLocation: 'true',
  'locale.allowed.list': 'en, fr, es, pt_BR',
  'mrs.genders': '{"F": "Female", "M": "Male", "O": "Other"}',
  'zanvik.encountersession.duration': '60',
  'zanvik.relationshipTypeMap': '{"patient": ["Parent", "Sibling", "Spouse", "Guardian"], "provider": ["Doctor"]}',
  'zanvik.encounterType.default': defaultEncounterType,
  'drugOrder.drugOther': conceptUuid('Other Medicine'),
  'concept.reasonForDeath': 'Reason For Death',
  'emrapi.sqlSearch.activePatients': 'SELECT … FROM visit WHERE date_stopped IS NULL',
  'emrapi.sqlSearch.admittedPatients': 'SELECT … FROM bed_patient_assignment_map WHERE date_stopped IS NULL',
})

/** What a password must be like, in the order in which the server lists it. */
export const passwordPolicy = {
  'security.passwordCannotMatchUsername': 'true',
  'security.passwordCustomRegex': '',
  'security.passwordMinimumLength': '8',
  'security.passwordRequiresDigit': 'true',
  'security.passwordRequiresNonDigit': 'true',
  'security.passwordRequiresUpperAndLowerCase': 'true',
}
