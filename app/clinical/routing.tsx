/** What the states of the clinical page are declared with. */

import { ParamType, Transition } from '@uirouter/core'
import type { ReactStateDeclaration, ReactViewDeclaration } from '@uirouter/react'
import type { ComponentType } from 'react'
import { fetchedCode } from '../common/page/http/fetchedCode'
import type { Navigation } from '../common/page/routing/navigation'
import { state } from '../common/page/screen'
import type { ClinicalParameters } from './clinicalParameters'
import type { ClinicalServices } from './clinicalServices'

export const SEARCH = 'search.patientsearch'
export const DASHBOARD = 'patient.dashboard.show'
export const PROGRAMS = 'patient.patientProgram.show'
export const VISIT = 'patient.dashboard.visit'
/** The state that holds the consultation: whoever leaves it, or enters it anew, gets another. */
export const HOLDING_STATE = 'patient.dashboard'

/** A move hands on every parameter that it doesn't name. These belong to one patient, and must not reach the next. */
export const NOTHING_OF_THE_LAST_PATIENT = {
  encounterUuid: undefined,
  programUuid: undefined,
  enrollment: undefined,
  dateEnrolled: undefined,
  dateCompleted: undefined,
}

/**
 * Begins a move whose end nobody waits for: the page tells of one that fails, and one that is overtaken is no fault.
 */
export function moveOn(navigation: Navigation, ...move: Parameters<Navigation['go']>): void {
  void Promise.allSettled([navigation.go(...move)])
}

/**
 * A query parameter that is absent for some words too, such as the "null" of a configured address with an empty place.
 */
export function optionalText(...sameAsAbsent: readonly string[]) {
  const absent: readonly unknown[] = [null, '', 'null', ...sameAsAbsent]
  const read = (value: unknown) => (absent.includes(value) ? undefined : (value as string | undefined))
  const type = new ParamType({
    encode: value => read(value) as string,
    decode: read,
    is: value => !absent.includes(value),
    equals: (one, other) => read(one) === read(other),
  })
  return { type, array: false }
}

/**
 * Something that a state waits for, under the name `token`. It begins when the steps named in `after` are over, and
 * gets what they have loaded.
 */
export function step<Loaded extends readonly unknown[]>(
  token: string,
  after: readonly string[],
  run: (services: ClinicalServices, parameters: ClinicalParameters, ...loaded: Loaded) => unknown,
) {
  return {
    token,
    deps: ['services', Transition, ...after],
    resolveFn: (services: ClinicalServices, move: Transition, ...loaded: Loaded) =>
      run(services, move.params() as ClinicalParameters, ...loaded),
  }
}

type Loads = { readonly load?: () => Promise<void> }

/** A view whose code is run only when a state that shows it is entered. For states made by `clinicalState`. */
export function lazy<Inputs extends object>(bring: () => Promise<ComponentType<Inputs>>) {
  let View: ComponentType<Inputs> | undefined
  const load = async () => {
    View ??= await fetchedCode(bring())
  }
  return Object.assign((inputs: Inputs) => View && <View {...inputs} />, { load })
}

export function bringCodeOf(declaration: ReactStateDeclaration): Promise<unknown> {
  const views = Object.values(declaration.views ?? {}) as ReactViewDeclaration[]
  return Promise.all([declaration, ...views].map(({ component }) => (component as Loads | undefined)?.load?.()))
}

/** A state that also waits for the code of its views. */
export function clinicalState(declaration: ReactStateDeclaration): ReactStateDeclaration {
  const code = step('code', [], () => bringCodeOf(declaration))
  return state({ ...declaration, resolve: [code, ...((declaration.resolve as []) ?? [])] })
}
