import { Transition } from '@uirouter/core'
import type { ReactStateDeclaration } from '@uirouter/react'
import type { Consultation } from '../../common/domain/consultation/consultation'
import { fetchedCode } from '../../common/page/http/fetchedCode'
import type { ClinicalParameters } from '../clinicalParameters'
import type { ClinicalServices } from '../clinicalServices'
import { clinicalState, HOLDING_STATE } from '../routing'
import type { PatientInputs } from '../start/patientInitialization'
import { isBoard } from './header/boards'
import type { ConsultationHolder } from './holder'

/** What every board is given. It keeps this consultation: after a save another board is made for the next. */
export interface BoardInputs extends Pick<PatientInputs, 'patientContext' | 'visitHistory' | 'visitSummary'> {
  readonly consultation: Consultation
}

/**
 * Whoever comes from another screen gets the encounter as it is stored now: the dashboard may have been open for long,
 * and another window or the server has changed it meanwhile.
 */
const consultation = {
  token: 'consultation',
  deps: ['services', Transition, 'consultationContext'],
  resolveFn: async (services: ClinicalServices, move: Transition, holder: ConsultationHolder) => {
    const wasJustRead = move.entering().some(({ name }) => name === HOLDING_STATE)
    if (!wasJustRead && !isBoard(move.from().name)) {
      const { readAgain } = await fetchedCode(import('./consultationInitialization'))
      await readAgain(services, move.params() as ClinicalParameters, holder)
    }
    return holder.current
  },
}

/** A child of the dashboard's state that edits the consultation. A new `cachebuster` opens it afresh. */
export const boardState = (declaration: ReactStateDeclaration): ReactStateDeclaration =>
  clinicalState({
    ...declaration,
    params: { cachebuster: null, ...declaration.params },
    resolve: [consultation, ...((declaration.resolve as []) ?? [])],
  })
