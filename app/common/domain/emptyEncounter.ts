/** What a consultation starts from when the patient has no active encounter. */
export const emptyEncounter = () => ({
  encounterUuid: null,
  encounterDateTime: null,
  encounterType: null,
  encounterTypeUuid: null,
  patientId: null,
  patientUuid: null,
  visitUuid: null,
  visitType: null,
  visitTypeUuid: null,
  locationUuid: null,
  locationName: null,
  patientProgramUuid: null,
  associatedToPatientProgram: false,
  reason: null,
  disposition: null,
  providers: [],
  observations: [],
  zanvikDiagnoses: [],
  orders: [],
  drugOrders: [],
  accessionNotes: [],
  context: {},
  extensions: {},
})

export type EmptyEncounter = ReturnType<typeof emptyEncounter>
