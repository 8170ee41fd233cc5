export const Constants = {
  registrationEncounterType: 'REG',
  patientSearchURL: '/search',
  nextStepConfigId: 'org.zanvik.registration.patient.next',
  observationsConfigId: 'org.zanvik.registration.conceptSetGroup.observations',
  launcher: '../home/index.html#/dashboard',
  /** What is asked of the server at the desk is never worth a longer wait, in milliseconds. */
  patience: 8000,
} as const

export const defaults = { maxAutocompleteResults: 20 } as const
