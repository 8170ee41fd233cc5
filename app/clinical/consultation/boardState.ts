import type { ReactStateDeclaration } from '@uirouter/react'
import type { Consultation } from '../../common/domain/consultation/consultation'
import { clinicalState, step } from '../routing'
import type { PatientInputs } from '../start/patientInitialization'
import type { ConsultationHolder } from './holder'

/** What every board is given. It keeps this consultation: after a save another board is made for the next. */
export interface BoardInputs extends Pick<PatientInputs, 'patientContext' | 'visitSummary'> {
  readonly consultation: Consultation
}

const consultation = step('consultation', ['consultationContext'], (_, __, { current }: ConsultationHolder) => current)

/** A child of the dashboard's state that edits the consultation. A new `cachebuster` opens it afresh. */
export const boardState = (declaration: ReactStateDeclaration): ReactStateDeclaration =>
  clinicalState({
    ...declaration,
    params: { cachebuster: null, ...declaration.params },
    resolve: [consultation, ...((declaration.resolve as []) ?? [])],
  })
