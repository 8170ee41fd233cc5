import { Resolvable } from '@uirouter/core'
import { type ReactStateDeclaration, servicesPlugin, UIRouter, UIRouterReact, UIView } from '@uirouter/react'
import { asFunction } from 'awilix'
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import type { Page } from '../createPage'
import { ServicesContext } from '../screen'
import { stayOnReturn } from './givenUpMoves'
import { hashLocationPlugin } from './hashLocation'
import { Opening } from './opening'

export function createRouter(): UIRouterReact {
  const router = new UIRouterReact()
  router.plugin(servicesPlugin)
  router.plugin(hashLocationPlugin)
  stayOnReturn(router)
  return router
}

/** Registration of the page's router, under the name `router`. */
export const routerService = asFunction(createRouter)
  .singleton()
  .disposer(router => router.dispose())

export interface PageScreens {
  readonly states: readonly ReactStateDeclaration[]
  /** Address of the state to open when the page's address names none. */
  readonly otherwise: string
  /** Drawn around the open state on every screen of the page, such as the message area. */
  readonly frame?: (screen: ReactNode) => ReactNode
  /** What else is offered, beside another try, when the first screen can't be opened. */
  readonly wayOut?: ReactNode
}

/** The states' resolves get the page's services under the token "services". */
export function registerStates(services: { router: UIRouterReact }, { states, otherwise }: PageScreens): void {
  const { router } = services
  router.stateRegistry.root().resolvables.push(Resolvable.fromData('services', services))
  for (const declaration of states) router.stateRegistry.register(declaration)
  router.urlService.rules.otherwise(otherwise)
}

/** Draws a page. */
export function startPage<S extends { router: UIRouterReact }>(
  { services }: Page<S>,
  { states, otherwise, frame = screen => screen, wayOut }: PageScreens,
  element = document.getElementById('page'),
): void {
  const { router } = services
  registerStates(services, { states, otherwise })
  const screenPlace = (
    <UIView>
      <Opening>{wayOut}</Opening>
    </UIView>
  )
  if (!element) throw new Error('The page has no element to draw in')
  createRoot(element).render(
    <ServicesContext value={services}>
      <UIRouter router={router}>{frame(screenPlace)}</UIRouter>
    </ServicesContext>,
  )
}
