import { fetchedCode } from '../../common/page/http/fetchedCode'
import type { screen } from '../../common/page/screen'
import { DASHBOARD, lazy, step } from '../routing'
import { boardState } from './boardState'
import { ordersTabInitialization } from './orders/ordersTabInitialization'

export const consultationContext = step(
  'consultationContext',
  ['initialization', 'retrospectiveIntialization'],
  async (services, parameters) =>
    (await fetchedCode(import('./consultationInitialization'))).consultationInitialization(services, parameters),
)

export const PatientFrame = lazy(async () => (await import('./PatientFrame')).PatientFrame)
export const ConsultationHeader = lazy(async () => (await import('./header/ConsultationHeader')).ConsultationHeader)

const board = (name: string, url: string, bring: () => Promise<ReturnType<typeof screen>>, resolve: unknown[] = []) =>
  boardState({
    name: `${DASHBOARD}.${name}`,
    url,
    views: { 'consultation-content': { component: lazy(bring) } },
    resolve: resolve as [],
  })

/** The script engine comes side by side with the board's code. The form that waits for the rules tells of a failure. */
const rulesAhead = step('rulesAhead', ['initialization'], ({ formConditions }) => {
  void Promise.allSettled([formConditions.load()])
})

export const boardStates = [
  board(
    'observations',
    '/concept-set-group/:conceptSetGroupName',
    async () => (await import('./observations/ObservationsBoard')).ObservationsBoard,
    [rulesAhead],
  ),
  board('diagnosis', '/diagnosis', async () => (await import('./diagnosis/DiagnosisBoard')).DiagnosisBoard),
  board('disposition', '/disposition', async () => (await import('./disposition/DispositionBoard')).DispositionBoard),
  board('summary', '/consultation', async () => (await import('./summary/SummaryBoard')).SummaryBoard),
  board('orders', '/orders', async () => (await import('./orders/OrdersBoard')).OrdersBoard, [
    step('allOrderables', ['initialization'], ordersTabInitialization),
  ]),
  board(
    'investigation',
    '/investigation',
    async () => (await import('./investigations/InvestigationsBoard')).InvestigationsBoard,
  ),
]
