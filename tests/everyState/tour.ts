/** Goes from state to state by address, and notes what is wrong at each. */
import { readFileSync } from 'node:fs'
import { expect, type Page, test } from '@playwright/test'
import { addCases, cases } from '../../sandbox/server/hospital/cases'
import type { Sandbox } from '../sandbox'
import { EnglishWatch } from './english'
import { accessFindings, rawWordsIn, SIZES, widthFindings, wordFindings } from './findings'
import type { Build, Stop } from './stops'

const BUSY = '#overlay:not([hidden]).shown, .busy, .load-note[data-state=loading]'
const FAILURE = '.messages .notice.bad, main [role=alert], .load-note[data-state=failed]'

/** Whether nothing is under way, and nothing has changed for a moment. */
async function isAtRest(busy: string): Promise<boolean> {
  const isBusy = () =>
    [...document.querySelectorAll(busy)].some(mark => mark.checkVisibility() && !mark.closest('#overlay:not(.shown)'))
  const drawn = () =>
    !isBusy() && document.querySelector('main, dialog[open]') && document.getElementById('page')?.innerHTML
  const before = drawn()
  await new Promise(go => setTimeout(go, before ? 100 : 20))
  return Boolean(before) && before === drawn()
}

interface Manner {
  /** In a page that is loaded for it, not from the state before. */
  readonly afresh?: boolean
  readonly withAxe?: boolean
  /** The server doesn't answer. */
  readonly alone?: boolean
}

export class Tour {
  private found: string[] = []
  private language = 'en'
  private place = 'the set-up'
  private englishWatch: EnglishWatch | undefined
  private records: Readonly<Record<string, string>> = {}
  /** Done again and again while a screen is busy. */
  meanwhile: () => Promise<unknown> = async () => {}

  constructor(
    readonly page: Page,
    readonly sandbox: Sandbox,
    readonly build: Build,
  ) {}

  get isOnDevice(): boolean {
    return this.build !== 'online client'
  }

  /** The folder of the build's pages. */
  get root(): string {
    const { address, tablet } = this.sandbox
    if (this.build === 'tablet') return new URL('.', tablet).href
    return this.isOnDevice ? `${address}/` : `${address}/online/`
  }

  /** Gives the hospital a patient who is here today, and begins to watch the page. */
  async begin(): Promise<void> {
    const { page, sandbox } = this
    const { hospital } = sandbox.server
    const { uuid } = cases.tuberculosis
    addCases(hospital, this.isOnDevice ? [cases.tuberculosis] : undefined)
    this.englishWatch = new EnglishWatch(hospital)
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
  }

  addressOf({ page, address }: Stop): string {
    if (page === 'start') return `${this.root}index.html`
    return `${this.root}${page}/index.html#${address.replace(/\b[A-Z]+\b/g, name => this.records[name] ?? name)}`
  }

  async open(stop: Stop, circumstances: string, { afresh = false }: Manner = {}): Promise<void> {
    this.acceptQuestions()
    this.place = `${stop.page} ${stop.state}${stop.variant ? ` (${stop.variant})` : ''}, ${circumstances}`
    // Only these two pages show that they are between two states.
    if (afresh || !['clinical', 'registration'].includes(stop.page)) await this.page.goto('about:blank')
    await this.page.goto(this.addressOf(stop), { waitUntil: 'commit' })
    if (stop.leadsTo) await expect.soft(this.page, this.place).toHaveURL(stop.leadsTo)
    await this.rest()
    // Consultation and patient form ask before they are left, changed or not.
    const dontSave = this.page.locator('dialog[open] button.danger')
    if (!(await dontSave.isVisible())) return
    await dontSave.click()
    await this.rest()
  }

  async see(stops: readonly Stop[], circumstances: string, manner: Manner = {}): Promise<void> {
    for (const stop of stops) {
      await this.open(stop, circumstances, manner)
      if (stop.tab) await this.openTab(stop.tab)
      await (manner.alone && !this.isOnDevice ? this.expectOpenedOrTold(stop) : this.expectOpened(stop, manner))
      await this.look(manner)
      const screen = `${this.addressOf(stop)} ${stop.tab}`
      if (!manner.alone) this.note((await this.englishWatch?.findings(this.page, screen, this.language)) ?? [])
      await this.dismissErrors()
    }
  }

  /** A screen that no address opens, such as one that only a new device shows. */
  async lookAt(place: string, manner?: Manner): Promise<void> {
    this.place = place
    await this.look(manner)
  }

  /** The state itself is open, and nothing on it has failed. */
  private async expectOpened(stop: Stop, { alone }: Manner): Promise<void> {
    const key = this.isOnDevice && (alone ? (stop.aloneSays ?? stop.devicesSay) : stop.devicesSay)
    const expected = key && this.textOf(stop, key)
    const failures = this.page.locator(FAILURE)
    if (expected)
      await this.waitUntil(
        async () => (await failures.filter({ hasText: expected }).count()) > 0,
        `does not say "${expected}"`,
      )
    const said = await failures.allInnerTexts()
    if (!expected && !this.isAt(stop)) this.note([`ends at ${this.page.url()}`])
    this.note(said.filter(text => !(expected && text.includes(expected))).map(text => `says "${text}"`))
  }

  /** The state is open, or a sentence tells why not. */
  private async expectOpenedOrTold(stop: Stop): Promise<void> {
    const isTold = (await this.page.locator(`${FAILURE}, dialog[open]`).count()) > 0
    if (!isTold && !this.isAt(stop)) this.note([`ends without a word at ${this.page.url()}`])
  }

  /** Upright and across, beginning as the screen lies. */
  private async look({ withAxe = false }: Manner = {}): Promise<void> {
    const { page } = this
    this.note(await wordFindings(page))
    for (const size of page.viewportSize()?.width === SIZES[0].width ? SIZES : SIZES.toReversed()) {
      await page.setViewportSize(size)
      this.note(await widthFindings(page))
      if (withAxe) this.note(await accessFindings(page))
    }
  }

  /** The next state must speak for itself. */
  private async dismissErrors(): Promise<void> {
    const ok = this.page.locator('.messages .notice.bad button').last()
    if (await ok.count()) await ok.dispatchEvent('click')
  }

  /** For the pages that are loaded from now on. */
  async chooseLanguage(language: string): Promise<void> {
    this.language = language
    await this.page.evaluate(chosen => localStorage.setItem('ZANVIK_TRANSLATE_LANG_KEY', chosen), language)
  }

  /** One step of the test, which fails with all that was found during it. */
  async round(title: string, go: () => Promise<void>): Promise<void> {
    await test.step(title, go)
    expect.soft(this.found, title).toEqual([])
    this.found = []
  }

  /** Such as whether a page with a form may be left. */
  private acceptQuestions(): void {
    this.page.removeAllListeners('dialog').on('dialog', question => question.accept())
  }

  private async openTab(title: string): Promise<void> {
    for (const name of ['More tabs', title])
      await this.page.getByRole('button', { name: this.inLanguage(name), exact: true }).click()
    await this.rest()
  }

  private texts(page: string, language = this.language): Readonly<Record<string, string>> {
    const read = (folder: string) => JSON.parse(readFileSync(`${folder}/i18n/${page}/locale_${language}.json`, 'utf8'))
    return { ...read('app'), ...read('zanvik_config/openmrs') }
  }

  /** A text of the clinical page. */
  private inLanguage(english: string): string {
    const [key = ''] = Object.entries(this.texts('clinical', 'en')).find(([, text]) => text === english) ?? []
    return this.texts('clinical')[key] ?? english
  }

  private textOf({ page }: Stop, key: string): string {
    return this.texts(page)[key] ?? key
  }

  private isAt(stop: Stop): boolean {
    const [here, wanted] = [this.page.url(), this.addressOf(stop)]
    return stop.leadsTo?.test(here) ?? (here === wanted || here.startsWith(`${wanted}?`))
  }

  private rest(): Promise<void> {
    return this.waitUntil(() => this.page.evaluate(isAtRest, BUSY), 'stays busy or empty')
  }

  private async waitUntil(holds: () => Promise<boolean>, otherwise: string): Promise<void> {
    await expect(async () => {
      await this.meanwhile()
      expect(await holds()).toBe(true)
    })
      .toPass({ timeout: 60_000, intervals: [10] })
      .catch(() => this.note([otherwise]))
  }

  private note(findings: readonly string[]): void {
    for (const line of findings.map(finding => `${this.place}: ${finding}`))
      if (!this.found.includes(line)) this.found.push(line)
  }
}
