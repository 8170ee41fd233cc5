import type { Consultation } from '../../common/domain/consultation/consultation'
import { DateUtil } from '../../common/util/dates/dateUtil'
import type { ClinicalServices } from '../clinicalServices'
import { boardState } from '../consultation/boardState'
import { clinicalState, DASHBOARD, lazy, optionalText, step } from '../routing'

const TAB = `${DASHBOARD}.treatment`

/** Since the encounter began: they are no longer active, but a line that starts with it would overlap them. */
export async function drugOrdersRunOut(
  { treatmentService }: ClinicalServices,
  patientUuid: string,
  { encounterDateTime }: Consultation,
) {
  const since = DateUtil.parse(encounterDateTime)
  return since ? treatmentService.getDrugOrdersRunOut(patientUuid, since) : []
}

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
      step('drugOrdersRunOut', ['consultation'], (services, { patientUuid }, consultation: Consultation) =>
        drugOrdersRunOut(services, patientUuid, consultation),
      ),
    ],
  }),
  clinicalState({
    name: 'patient.visit.summaryprint',
    url: '/latest-prescription-print',
    component: lazy(async () => (await import('./print/LatestPrescriptionPrint')).LatestPrescriptionPrint),
  }),
]
