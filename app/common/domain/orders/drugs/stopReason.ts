import type { Translation } from '../../../page/translation'
import type { DrugOrderViewModel as Line } from './drugOrderViewModel'
import type { StopReason } from './treatmentConfig'

export const nameOfReason = (reason: StopReason | null | undefined): string | undefined =>
  typeof reason?.name === 'object' ? reason.name.name : reason?.name

export const getOrderReasonConcept = ({ orderReasonConcept: reason }: Pick<Line, 'orderReasonConcept'>) =>
  reason?.display || nameOfReason(reason)

/** Why a drug was stopped, as it goes on behind the day. */
export function whyStopped(line: Line, translate: Translation['translate']): string {
  const [notes, reason] = [line.orderReasonText, getOrderReasonConcept(line)]
  return [notes && translate('MEDICATION_DUE_TO_KEY', { notes }), reason && `(${reason})`].filter(Boolean).join(' ')
}
