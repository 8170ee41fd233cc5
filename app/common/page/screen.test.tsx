/*
 * Mounts screens and widgets as a page does, but with the router's address kept in memory. The
 * screen case records loading, starting, leaving and ending in one shared log, whose order is what
 * it checks. The widget case needs no router, only the services context.
 */
import { act, render, screen as shown } from '@testing-library/react'
import { memoryLocationPlugin, Resolvable } from '@uirouter/core'
import { servicesPlugin, UIRouter, UIRouterReact, UIView } from '@uirouter/react'
import { observer } from 'mobx-react-lite'
import { afterEach, describe, expect, it } from 'vitest'
import { model } from './model'
import { ServicesContext, screen, state, widget } from './screen'

let router: UIRouterReact
// `router` is still undefined if no test that ran has called `open`.
afterEach(() => router?.dispose())

function open(declarations: Parameters<typeof state>[0][], services: object) {
  router = new UIRouterReact()
  router.plugin(servicesPlugin)
  router.plugin(memoryLocationPlugin)
  // Services travel two ways: resolves get them through this token, controllers through the React
  // context below.
  router.stateRegistry.root().resolvables.push(Resolvable.fromData('services', services))
  for (const declaration of declarations) router.stateRegistry.register(state(declaration))
  router.stateService.defaultErrorHandler(() => {})
  render(
    <ServicesContext value={services}>
      <UIRouter router={router}>
        <UIView />
      </UIRouter>
    </ServicesContext>,
  )
}
/**
 * A failed load rejects the move, which is expected for 'broken', so the rejection is swallowed
 * here.
 */
const go = (name: string) => act(() => router.stateService.go(name).catch(() => {}))

describe('screens', () => {
  it('get services and loaded data, and do their last work before the next data is loaded', async () => {
    const log: string[] = []
    class Shelf {
      constructor(
        readonly services: { log: string[] },
        readonly inputs: { book: string },
      ) {}
      start() {
        this.services.log.push(`start ${this.inputs.book}`)
        return () => log.push('end')
      }
      /**
       * Logging only after an await shows that the router waits for the promise before it loads
       * the next data.
       */
      async leave() {
        await Promise.resolve()
        this.services.log.push('leave')
      }
    }
    const ShelfScreen = screen(Shelf, ({ controller }) => <p>{controller.inputs.book}</p>)
    const load = (answer: () => Promise<string>) => [
      {
        token: 'book',
        deps: ['services'],
        // `push` answers the new length, which is never 0 here, so `answer` is always called.
        resolveFn: (services: { log: string[] }) => services.log.push('load') && answer(),
      },
    ]
    open(
      [
        { name: 'shelf', component: ShelfScreen, resolve: load(async () => 'Atlas') },
        { name: 'broken', resolve: load(() => Promise.reject(new Error('no answer'))) },
        { name: 'next', component: () => <p>next</p>, resolve: load(async () => 'Primer') },
      ],
      { log },
    )
    await go('shelf')
    expect(shown.getByText('Atlas')).toBeTruthy()
    await go('broken')
    expect(shown.getByText('Atlas')).toBeTruthy()
    await go('next')
    // Moving to 'broken' gives the first 'leave' and 'load', but no 'end', as the shelf stays
    // mounted. Moving to 'next' runs `leave` again, and 'end' comes once its data has loaded and
    // the shelf is removed.
    expect(log).toEqual(['load', 'start Atlas', 'leave', 'load', 'leave', 'load', 'end'])
  })

  it('give widgets inputs that follow their properties', () => {
    class Label {
      constructor(
        _: object,
        readonly inputs: { text?: string },
      ) {
        model(this, { inputs: false })
      }
      get shown() {
        return this.inputs.text?.toUpperCase() ?? 'none'
      }
    }
    const LabelWidget = widget(
      Label,
      observer(({ controller }) => <p>{controller.shown}</p>),
    )
    // Without a text the property is absent, not undefined, so the last redraw tests that the
    // widget clears inputs that are no longer given.
    const drawn = (text?: string) => (
      <ServicesContext value={{}}>
        <LabelWidget {...(text ? { text } : {})} />
      </ServicesContext>
    )
    const { container, rerender } = render(drawn('early'))
    rerender(drawn('late'))
    expect(container.textContent).toBe('LATE')
    rerender(drawn())
    expect(container.textContent).toBe('none')
  })
})
