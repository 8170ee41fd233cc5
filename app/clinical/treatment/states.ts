import type { Consultation } from '../../common/domain/consultation/consultation'
import type { ClinicalServices } from '../clinicalServices'
import { boardState } from '../consultation/boardState'
import { clinicalState, DASHBOARD, lazy, optionalText, step } from '../routing'

const TAB = `${DASHBOARD}.treatment`

/**
 * An order that has ended since the encounter began may be in the way of a line that starts with it, and one that has
 * been marked may have been revised: without encounter and marks, nobody needs the orders that are no longer active.
 */
export const earlierDrugOrders = async (
  { treatmentService }: ClinicalServices,
  patientUuid: string,
  { discontinuedDrugs, encounterDateTime }: Consultation,
) => (encounterDateTime || discontinuedDrugs.length ? treatmentService.getDrugOrdersOfAllTime(patientUuid) : [])

export const treatmentStates = [
  boardState({
    name: TAB,
    abstract: true,
    url: '/treatment?tabConfigName',
    params: { tabConfigName: optionalText() },
    views: {},
    resolve: [
      step('tabConfigName', [], (_, { tabConfigName }) => tabConfigName ?? 'default'),
      step('treatmentConfig', ['initialization'], (services, { tabConfigName }) =>
        services.treatmentConfig(tabConfigName),
      ),
    ],
  }),
  clinicalState({
    name: `${TAB}.page`,
    url: '',
    views: {
      [`consultation-content@${DASHBOARD}`]: {
        component: lazy(async () => (await import('./TreatmentBoard')).TreatmentBoard),
      },
    },
    resolve: [
      step(
        'activeDrugOrders',
        ['initialization'],
        ({ treatmentService }, { patientUuid, dateEnrolled, dateCompleted }) =>
          treatmentService.getActiveDrugOrders(patientUuid, dateEnrolled, dateCompleted),
      ),
      step('earlierDrugOrders', ['consultation'], (services, { patientUuid }, consultation: Consultation) =>
        earlierDrugOrders(services, patientUuid, consultation),
      ),
    ],
  }),
  clinicalState({
    name: 'patient.visit.summaryprint',
    url: '/latest-prescription-print',
    component: lazy(async () => (await import('./print/LatestPrescriptionPrint')).LatestPrescriptionPrint),
  }),
]
