import type {
  DiagnosisRecord,
  DrugOrderRecord,
  EncounterDraft,
  ObservationRecord,
  TestOrderRecord,
} from '../../records/encounter'
import type { Diagnosis } from '../diagnosis'
import { withTimeBefore } from '../merge/drugs/laterChanges'
import { isStanding, withdrawalOf } from '../merge/testOrders'
import { recordOf } from '../observationFilter'
import { dayIn } from '../orders/drugs/treatmentConfig'
import type { RetrospectiveEntry } from '../retrospectiveEntry'
import type { Consultation } from './consultation'
import { SpecimenMapper } from './specimenMapper'

/** The type of the visit that a save begins. */
export const typeOfNewVisit = (
  retrospectiveEntry: RetrospectiveEntry | undefined,
  defaultRetrospectiveVisitType: string | undefined,
  defaultVisitType: string | undefined,
): string | undefined => (retrospectiveEntry ? defaultRetrospectiveVisitType || 'OPD' : defaultVisitType)

function newDiagnosis(diagnosis: Diagnosis): DiagnosisRecord {
  const { certainty, codedAnswer, comments, diagnosisStatusConcept, isNonCodedAnswer, order, voided } = diagnosis
  const { name, uuid } = codedAnswer || {}
  return {
    codedAnswer: { uuid: isNonCodedAnswer ? undefined : uuid },
    freeTextAnswer: isNonCodedAnswer ? name?.trim() : undefined,
    order,
    certainty,
    existingObs: null,
    diagnosisDateTime: null,
    diagnosisStatusConcept,
    voided,
    comments,
  }
}

function diagnosesOf(consultation: Consultation): DiagnosisRecord[] {
  const saved = [...consultation.pastDiagnoses, ...consultation.savedDiagnosesFromCurrentEncounter]
  // One that is taken back and entered anew stands: what comes later is laid over what comes first.
  return [
    ...saved.filter(({ isDirty }) => isDirty).map(edited => ({ ...edited.toRecord(), diagnosisDateTime: null })),
    ...consultation.newlyAddedDiagnoses.map(newDiagnosis),
  ]
}

/**
 * A test that the device has stored but not sent has no `uuid`, so it simply leaves the list when it is taken back.
 * The server may have got it since, and leaving it out of a save would leave it ordered.
 */
function testOrdersOf({ investigations, orders }: Consultation): TestOrderRecord[] {
  const isListed = ({ concept }: TestOrderRecord) =>
    orders.some(order => !order.voided && order.concept.uuid === concept.uuid)
  const takenBack = investigations.filter(loaded => !loaded.uuid && isStanding(loaded) && !isListed(loaded))
  return [...orders.flatMap(order => order.toRecord() ?? []), ...takenBack.map(withdrawalOf)]
}

function drugOrdersOf({ activeAndScheduledDrugOrders, encounterUuid, ...saved }: Consultation): DrugOrderRecord[] {
  const shown = activeAndScheduledDrugOrders.map(line => line.nameOnDevice)
  const orders = [
    ...saved.newlyAddedTreatments.map(line => line.toRecord()),
    ...saved.removableDrugs.map(stop => ({ ...stop, shown })),
  ]
  return withTimeBefore(
    orders,
    activeAndScheduledDrugOrders.map(({ savedOrder }) => savedOrder).filter(order => order !== undefined),
    encounterUuid,
    dayIn(activeAndScheduledDrugOrders.find(({ config }) => config)?.config?.durationUnits),
  )
}

export const notesOf = ({ consultationNotes, labOrderNotes }: Consultation): ObservationRecord[] =>
  [...consultationNotes, ...labOrderNotes].map(note => note.toRecord())

export const orderAttributesOf = ({ drugOrdersWithUpdatedOrderAttributes }: Consultation): ObservationRecord[] =>
  Object.values(drugOrdersWithUpdatedOrderAttributes).flatMap(line => line.getOrderAttributesAsObs())

export class EncounterTransactionMapper {
  /** Leaves the consultation as it is. The observations go as they stand, empty ones included. */
  map(
    consultation: Consultation,
    patient: { readonly uuid: string },
    locationUuid: string | null | undefined,
    retrospectiveEntry?: RetrospectiveEntry,
    defaultRetrospectiveVisitType?: string,
    defaultVisitType?: string,
    isInEditEncounterMode = false,
    patientProgramUuid?: string | null,
  ): EncounterDraft {
    const specimens = new SpecimenMapper()
    return {
      locationUuid: isInEditEncounterMode ? consultation.locationUuid : locationUuid,
      patientUuid: patient.uuid,
      encounterUuid: consultation.encounterUuid,
      visitUuid: consultation.visitUuid,
      providers: consultation.providers,
      encounterDateTime: consultation.encounterDateTime,
      extensions: {
        mdrtbSpecimen: consultation.newlyAddedSpecimens.map(specimen => specimens.mapSpecimenToObservation(specimen)),
      },
      context: { patientProgramUuid },
      visitType: typeOfNewVisit(retrospectiveEntry, defaultRetrospectiveVisitType, defaultVisitType),
      zanvikDiagnoses: diagnosesOf(consultation),
      orders: testOrdersOf(consultation),
      drugOrders: drugOrdersOf(consultation),
      disposition: consultation.disposition,
      observations: [
        ...consultation.observations.map(recordOf),
        ...notesOf(consultation),
        ...orderAttributesOf(consultation),
      ],
    }
  }
}
