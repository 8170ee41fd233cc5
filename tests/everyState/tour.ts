/** Goes from state to state by address, and notes what is wrong at each. */
import { expect, type Page, test } from '@playwright/test'
import { addCases, cases } from '../../sandbox/server/hospital/cases'
import { openTab, reachPatientList } from '../clinicalSteps'
import { platforms } from '../platforms'
import type { Sandbox } from '../sandbox'
import { accessFindings, rawWordsIn, SIZES, widthFindings, wordFindings } from './findings'
import type { Build, Stop } from './stops'

export const BUILD_NAMES = { web: 'online client', browser: 'browser app' } as const

const BUSY = '#overlay:not([hidden]).shown, .busy, .load-note[data-state=loading]'
const FAILURE = '.messages .notice.bad, main [role=alert], .load-note[data-state=failed]'

/** Whether nothing is under way, and nothing has changed for a moment. */
async function isAtRest(busy: string): Promise<boolean> {
  const isBusy = () =>
    [...document.querySelectorAll(busy)].some(mark => mark.checkVisibility() && !mark.closest('#overlay:not(.shown)'))
  const drawn = () =>
    !isBusy() && document.querySelector('main, dialog[open]') && document.getElementById('page')?.innerHTML
  const before = drawn()
  await new Promise(go => setTimeout(go, 100))
  return Boolean(before) && before === drawn()
}

export class Tour {
  private found: string[] = []
  private place = 'the set-up'
  private root = ''
  private records: Readonly<Record<string, string>> = {}
  /** Done again and again while a screen is busy. */
  meanwhile: () => Promise<unknown> = async () => {}

  constructor(
    private readonly page: Page,
    private readonly sandbox: Sandbox,
    private readonly build: Build,
  ) {}

  /** Sets the build up, with a doctor logged in and a patient who is here today. */
  async begin(): Promise<void> {
    const { page, sandbox } = this
    const { hospital } = sandbox.server
    const { uuid } = cases.tuberculosis
    addCases(hospital, this.build === 'web' ? undefined : [cases.tuberculosis])
    const encounter = hospital.encounters.of(uuid).find(({ observations = [] }) => observations.length > 1)
    this.records = {
      PATIENT: uuid,
      CHILD: cases.child.uuid,
      INPATIENT: cases.inpatient.uuid,
      STAY: String(hospital.visits.of(cases.inpatient.uuid).at(-1)?.uuid),
      CHRONIC: cases.longTerm.uuid,
      TREATED: cases.treated.uuid,
      VISIT: String(encounter?.visitUuid),
      OBSERVATION: String(encounter?.observations?.[0]?.uuid),
    }
    page.on('pageerror', error => this.note([`page error: ${error.message}`]))
    await page.exposeFunction('takeSheet', (text: string) => this.note(rawWordsIn(text)))
    await page.addInitScript('window.print = () => takeSheet(document.body.innerText); window.close = () => {}')
    await reachPatientList(page, sandbox, platforms.find(({ name }) => name === BUILD_NAMES[this.build]) ?? 'online')
    page.on('dialog', question => question.accept())
    this.root = new URL('..', page.url()).href
  }

  addressOf({ page, address }: Stop): string {
    return `${this.root}${page}/index.html#${address.replace(/\b[A-Z]+\b/g, name => this.records[name] ?? name)}`
  }

  async open(stop: Stop, circumstances: string, { afresh = false } = {}): Promise<void> {
    this.place = `${stop.page} ${stop.state}${stop.variant ? ` (${stop.variant})` : ''}, ${circumstances}`
    if (afresh) await this.page.goto('about:blank')
    await this.page.goto(this.addressOf(stop))
    await this.rest()
    // Consultation and patient form ask before they are left, changed or not.
    const dontSave = this.page.locator('dialog[open] button.danger')
    if (!(await dontSave.isVisible())) return
    await dontSave.click()
    await this.rest()
  }

  async see(stops: readonly Stop[], circumstances: string, { withAxe = false } = {}): Promise<void> {
    for (const stop of stops) {
      await this.open(stop, circumstances)
      if (stop.tab) await openTab(this.page, stop.tab).then(() => this.rest())
      await this.expectOpened(stop)
      await this.look({ withAxe })
    }
  }

  /** The state itself is open, and nothing on it has failed. */
  private async expectOpened(stop: Stop): Promise<void> {
    const { page } = this
    if (stop.devicesSay && this.build !== 'web') {
      await expect(page.locator(FAILURE)).toContainText([stop.devicesSay])
      await page.locator('.messages .notice.bad button').last().click()
    } else if (stop.leadsTo) {
      const done = page.getByRole('dialog').getByRole('button', { name: 'OK' })
      await expect(async () => {
        if (await done.isVisible()) await done.click({ timeout: 2000 })
        expect(page.url()).toMatch(stop.leadsTo as RegExp)
      }, this.place).toPass({ timeout: 60_000 })
      await this.rest()
    } else if (!this.isAt(stop)) this.note([`ends at ${page.url()}`])
    this.note((await page.locator(FAILURE).allInnerTexts()).map(text => `says "${text}"`))
  }

  /** The state is open, or a sentence tells why not. */
  async expectOpenedOrTold(stop: Stop): Promise<void> {
    const isTold = (await this.page.locator(`${FAILURE}, dialog[open]`).count()) > 0
    if (!isTold && !this.isAt(stop)) this.note([`ends without a word at ${this.page.url()}`])
  }

  /** Upright and across. */
  async look({ withAxe = false } = {}): Promise<void> {
    const { page } = this
    this.note(await wordFindings(page))
    for (const size of SIZES) {
      await page.setViewportSize(size)
      this.note(await widthFindings(page))
      if (withAxe) this.note(await accessFindings(page))
    }
  }

  async chooseLanguage(language: string): Promise<void> {
    await this.page.evaluate(chosen => localStorage.setItem('ZANVIK_TRANSLATE_LANG_KEY', chosen), language)
    await this.page.goto('about:blank')
  }

  /** One step of the test, which fails with all that was found during it. */
  async round(title: string, go: () => Promise<void>): Promise<void> {
    await test.step(title, go)
    expect.soft(this.found, title).toEqual([])
    this.found = []
  }

  private isAt(stop: Stop): boolean {
    const [here, wanted] = [this.page.url(), this.addressOf(stop)]
    return stop.leadsTo?.test(here) ?? (here === wanted || here.startsWith(`${wanted}?`))
  }

  private async rest(): Promise<void> {
    await expect(async () => {
      await this.meanwhile()
      expect(await this.page.evaluate(isAtRest, BUSY)).toBe(true)
    })
      .toPass({ timeout: 60_000, intervals: [0] })
      .catch(() => this.note(['stays busy or empty']))
  }

  private note(findings: readonly string[]): void {
    for (const line of findings.map(finding => `${this.place}: ${finding}`))
      if (!this.found.includes(line)) this.found.push(line)
  }
}
