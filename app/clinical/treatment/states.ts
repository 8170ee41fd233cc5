import { boardState } from '../consultation/boardState'
import { clinicalState, DASHBOARD, lazy, optionalText, step } from '../routing'

const TAB = `${DASHBOARD}.treatment`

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
    ],
  }),
  clinicalState({
    name: 'patient.visit.summaryprint',
    url: '/latest-prescription-print',
    component: lazy(async () => (await import('./print/LatestPrescriptionPrint')).LatestPrescriptionPrint),
  }),
]
