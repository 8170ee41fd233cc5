import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import type { Hospital } from '../../../sandbox/server/hospital/hospital'
import { Dice } from '../../../sandbox/server/hospital/seed'
import { expect } from '../../expect'
import { expectLauncher, logIn } from '../../steps'
import type { Browser, Window } from '../browser'
import { Treatment } from '../clinician'
import { ofSecondWindow } from '../consultation'
import type { Ledger } from '../ledger'
import type { Staff } from '../way'
import { workInClinic } from './clinic'
import { workAtDesk } from './desk'
import { Turn } from './turn'

export const LOGIN = ['doctor', 'Doctor123'] as const

/** A step may fail over a page that is leaving before it is known where to, by so many milliseconds. */
const LEAVING = 5000

/** One window, from a login until the browser dies or the server asks for another. */
interface Sitting {
  readonly browser: Browser
  readonly page: Page
  readonly sentToLogin: Promise<true>
  /** What no page has caught. */
  readonly exceptions: Error[]
  isRefused: boolean
}

/** Works at the registration desk and in the clinic by turns, by fields and buttons alone. No step is tried twice. */
export class Doctor implements Staff {
  private sitting: Sitting | undefined
  private treatment: Treatment | undefined
  private turns = 0

  constructor(
    private readonly seed: number,
    private readonly ledger: Ledger,
    private readonly hospital: Hospital,
  ) {}

  async open(browser: Browser): Promise<Window> {
    this.treatment = new Treatment(this.seed, this.ledger, ofSecondWindow)
    await this.sitDown(browser, '/')
    return browser.joinWindow(0)
  }

  async work(window: Window): Promise<void> {
    const { sitting } = this
    if (!sitting) throw new Error('Nobody is logged in')
    const dice = new Dice(`turn ${++this.turns}`, this.seed)
    const turn = new Turn(sitting.page, dice, this.ledger, this.hospital)
    const work = dice.chance(0.4) ? workAtDesk(turn) : workInClinic(turn)
    if (await this.endsAtLogin(sitting, work)) {
      await expect(sitting.page.getByLabel('User name')).toBeVisible()
      // Whatever step still waits for its screen ends with the window.
      await sitting.browser.limited('closing the window', sitting.page.close())
      await sitting.browser.limited('the steps of a closed window', Promise.allSettled([work]))
      await this.ledger.resume(window)
      await this.sitDown(sitting.browser, '/home/index.html#/login')
    }
  }

  /** What the screens don't write about. */
  async workBeside(window: Window): Promise<void> {
    await this.treatment?.work(window)
  }

  private async sitDown(browser: Browser, path: string): Promise<void> {
    const page = await browser.openPage(path)
    const exceptions: Error[] = []
    page.on('pageerror', exception => exceptions.push(exception))
    await logIn(page, ...LOGIN)
    const sentToLogin = new Promise<true>(sent =>
      page.on('framenavigated', frame => frame.url().includes('#/login') && sent(true)),
    )
    const sitting = { browser, page, sentToLogin, exceptions, isRefused: false }
    page.on('response', response => {
      sitting.isRefused ||= response.status() === 401
    })
    this.sitting = sitting
    await this.endsAtLogin(sitting, expectLauncher(page))
  }

  /** Only a server that has asked for a login excuses work that doesn't come to its end. */
  private async endsAtLogin(sitting: Sitting, work: Promise<void>): Promise<boolean> {
    const { browser, exceptions, sentToLogin } = sitting
    const isLeaving = () => sitting.isRefused && Promise.race([sentToLogin, pause(LEAVING, false, { ref: false })])
    const done = work.then(
      () => false,
      async failure => (await isLeaving()) || Promise.reject(failure),
    )
    const isAtLogin = await Promise.race([done, sentToLogin]).catch(failure => this.giveUp(browser, failure))
    if (isAtLogin && !sitting.isRefused) await this.giveUp(browser, new Error('Sent to the login without a reason'))
    if (exceptions.length > 0) await this.giveUp(browser, exceptions[0])
    return isAtLogin
  }

  private async giveUp(browser: Browser, cause: unknown): Promise<never> {
    throw new Error(`A step failed. ${await browser.tellPlace()}`, { cause })
  }
}
