import { vi } from 'vitest'
import { everyObservation, withoutVoided } from '../../../app/common/domain/merge/observations/observationContent'
import type { EncounterTransaction } from '../../../app/common/records/encounter'
import { DateUtil } from '../../../app/common/util/dates/dateUtil'
import { type RegistrationServices, registrationServices } from '../../../app/registration/registrationServices'
import { enterInto } from '../../../app/registration/visit/testVisit'
import { VisitController } from '../../../app/registration/visit/visitController'
import { conceptOf } from '../../../sandbox/server/hospital/cases/chart'
import type { Dice } from '../../../sandbox/server/hospital/seed'
import type { DevicePage, TestDevice } from '../../device/testDevice'
import { subjectOf } from '../facts'
import type { Change } from '../ledger'
import type { Entered, Workplace } from './workplace'

/** Without these the page takes no save. A colleague corrects the fee, which the clerk then leaves alone. */
const REQUIRED = ['Registration Fee', 'Pulse']
const CORRECTED = ['Pulse', 'Weight', 'Height']
const FIELDS = [...REQUIRED, ...CORRECTED]
/** What is new in a set joins what was saved of it. */
const SET: Readonly<Record<string, string>> = Object.fromEntries(
  ['Registration Fee', 'Weight', 'Height'].map(name => [name, conceptOf('Registration Visit').uuid]),
)
const EMPTIED = 0.1

/** The visit page of a patient at the desk. */
export class Clerk implements Workplace {
  shownAt = 0
  /** The visit was another patient's, and has been emptied. */
  isOver = false
  private page!: DevicePage & RegistrationServices
  private screen!: VisitController
  private leave: (() => void) | undefined

  constructor(
    private readonly device: TestDevice,
    private readonly patientUuid: string,
  ) {}

  get encounter() {
    return this.screen.sheet?.encounter
  }

  get encounterUuid() {
    return this.encounter?.encounterUuid
  }

  get encounterDateTime() {
    return this.encounter?.encounterDateTime
  }

  get errors() {
    return this.page.messagingService.messages.error.map(({ value }) => value)
  }

  async open(): Promise<void> {
    this.leave?.()
    this.page = this.device.openPage<RegistrationServices>(registrationServices)
    this.page.navigation.parameters = { patientUuid: this.patientUuid }
    await this.page.initialization.run('patients')
    await Promise.all([this.page.initialization.loadFieldValidation(), this.page.scripts.ready()])
    this.screen = new VisitController(this.page)
    this.leave = this.screen.start()
    await vi.waitUntil(() => this.screen.loading.state === 'shown', { interval: 2, timeout: 20_000 })
  }

  async goesInto() {
    const { page, patientUuid, screen } = this
    if (screen.sheet?.origin) return this.encounterUuid
    const providerUuids = page.session.currentProvider ? [page.session.currentProvider.uuid] : []
    return (await page.encounterService.find({ patientUuid, providerUuids })).data.encounterUuid
  }

  async enter(dice: Dice, change: number): Promise<readonly Entered[]> {
    // The page itself makes way for a new day, within a minute.
    if (this.encounterUuid && !DateUtil.isSameDate(this.encounterDateTime, DateUtil.now())) await this.open()
    const saved = everyObservation(withoutVoided(this.encounter?.observations ?? []))
      .map(({ concept }) => String(concept.name))
      .filter(name => FIELDS.includes(name))
    const isFirst = !REQUIRED.every(name => saved.includes(name))
    this.isOver = !isFirst && dice.chance(EMPTIED)
    if (this.isOver) return saved.map(what => this.fill(what, undefined))
    const others = CORRECTED.filter(() => dice.chance(0.4))
    const fields = new Set(isFirst ? [...REQUIRED, ...others] : others)
    return [...fields].map(what => this.fill(what, change))
  }

  async save(): Promise<boolean> {
    await this.screen.submit()
    return this.errors.length === 0
  }

  changesOf(entries: readonly Entered[]): readonly Change[] {
    return entries.map(({ what, change, savedIn = String(this.encounterUuid) }) => ({
      subject: subjectOf(savedIn, 'observation', what),
      change,
    }))
  }

  private fill(name: string, change: number | undefined): Entered {
    enterInto(this.screen.sheet, name, change)
    const what = conceptOf(name).uuid
    return { kind: 'observation', what, change, savedIn: this.holderOf(what) ?? this.holderOf(SET[name]) }
  }

  private holderOf(concept: string | undefined): string | undefined {
    const { parallel = [] } = (this.encounter ?? {}) as Partial<EncounterTransaction>
    const holds = ({ observations = [] }: EncounterTransaction) =>
      everyObservation(withoutVoided(observations)).some(each => each.concept.uuid === concept)
    return parallel.find(holds)?.encounterUuid
  }
}
