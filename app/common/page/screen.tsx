import type { ReactStateDeclaration } from '@uirouter/react'
import { useParentView, useRouter } from '@uirouter/react'
import { observable, runInAction } from 'mobx'
import { type ComponentType, useEffect, useLayoutEffect, useState } from 'react'
import { ErrorBoundary } from './errorBoundary'
import { useServices } from './servicesContext'
import type { PageSession } from './session'

export { ServicesContext, useServices } from './servicesContext'

/** What a screen or widget knows and does, without React or the DOM. */
export interface Controller {
  /** Begins and subscribes; may return what undoes it. */
  start?(): void | (() => void)
  /**
   * Screens only: last work before the next screen is built. May be awaited, and may run again if that screen fails to
   * load.
   */
  leave?(): unknown
  /**
   * Every form needs it: something was entered and is not saved. Until it is, neither an ended login nor another
   * window's logout takes the person away.
   */
  readonly hasUnsaved?: boolean
  /** A device, too, saves what is entered here at the server. */
  readonly savesAtServer?: boolean
}

/** Starts a controller, and has the page know of what is entered there. Answers what ends both. */
export function begin(controller: Controller, { session }: { readonly session?: PageSession }): () => void {
  const undo = controller.start?.()
  const hasEntries = () => Boolean(controller.hasUnsaved)
  const forget = 'hasUnsaved' in controller && session?.watchForm(hasEntries, controller.savesAtServer)
  return () => {
    if (forget) forget()
    undo?.()
  }
}

type ControllerClass<C, S, I> = new (services: S, inputs: I) => C
type View<C> = ComponentType<{ controller: C }>

/** Runs before the router loads the next state's data, which happens at the same step with priority 1000. */
export const BEFORE_LOADING = { priority: 2000 }

/**
 * Binds a controller to a view as the component of a router state. What the state has loaded comes as the controller's
 * inputs.
 */
export function screen<C extends object, S extends object, I extends object>(
  Class: ControllerClass<C, S, I>,
  Draw: View<C>,
): ComponentType<Record<string, unknown>> {
  return function Screen({ transition, className, style, ...loaded }) {
    const services = useServices<S>()
    const router = useRouter()
    const stateName = useParentView().context?.name
    const [controller] = useState(() => new Class(services, loaded as I))
    useEffect(() => {
      const end = begin(controller, services)
      // The router would take an answer of `leave` for an order to stay, or to go elsewhere.
      const leave = async () => void (await (controller as Controller).leave?.())
      const unbind = router.transitionService.onStart({ exiting: stateName }, leave, BEFORE_LOADING)
      return () => {
        unbind()
        end()
      }
    }, [controller, router, services, stateName])
    return (
      <ErrorBoundary>
        <Draw controller={controller} />
      </ErrorBoundary>
    )
  }
}

/**
 * The same for a component inside a screen. Its inputs follow the component's properties, so values that come late are
 * seen.
 */
export function widget<C extends object, S extends object, I extends object>(
  Class: ControllerClass<C, S, I>,
  Draw: View<C>,
): ComponentType<I> {
  return function Widget(properties: I) {
    const services = useServices<S>()
    const [inputs] = useState(() => observable({ ...properties }, undefined, { deep: false }) as I)
    const [controller] = useState(() => new Class(services, inputs))
    useLayoutEffect(() => {
      runInAction(() => {
        for (const name of Object.keys(inputs))
          if (!(name in properties)) (inputs as Record<string, unknown>)[name] = undefined
        Object.assign(inputs, properties)
      })
    })
    useEffect(() => begin(controller, services), [controller, services])
    return (
      <ErrorBoundary>
        <Draw controller={controller} />
      </ErrorBoundary>
    )
  }
}

/** Declares a screen state whose data is all loaded before the state opens. */
export const state = (declaration: ReactStateDeclaration): ReactStateDeclaration => ({
  resolvePolicy: { when: 'EAGER' },
  ...declaration,
})
