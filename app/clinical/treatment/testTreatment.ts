import { vi } from 'vitest'
import { createServer } from '../../../sandbox/server'
import { addCases, cases } from '../../../sandbox/server/hospital/cases'
import type { Habits } from '../../../sandbox/server/hospital/habits'
import { aDevice, type DevicePage, type TestDevice, type TestPlatform } from '../../../tests/device/testDevice'
import { newDrugOrders } from '../../../tests/treatment/records'
import type { DrugOrderViewModel as Line } from '../../common/domain/orders/drugs/drugOrderViewModel'
import type { TreatmentSettings } from '../../common/domain/orders/drugs/treatmentConfig'
import { type ClinicalServices, clinicalServices } from '../clinicalServices'
import { consultationInitialization, readAgain } from '../consultation/consultationInitialization'
import { BoardValidation } from '../consultation/header/boardValidation'
import type { ConsultationHolder } from '../consultation/holder'
import { ConsultationSave } from '../consultation/save/consultationSave'
import { initialization } from '../start/initialization'
import { patientInitialization, visitHistoryInitialization } from '../start/patientInitialization'
import { earlierDrugOrders } from './states'
import { TreatmentController } from './treatmentController'

interface Entry {
  readonly dose?: number
  readonly days?: number | null
  readonly start?: Date
}

export const PATIENT = cases.treated.uuid
export const LONG_TERM = 'longTermMedicines'

export const namesOf = (lines: readonly Line[]) => lines.map(line => line.getDisplayName()?.split(' ')[0])

/** A doctor at the medication tabs of one patient, with the consultation's real checks and save. */
export class Prescriber {
  page!: DevicePage & ClinicalServices
  board!: TreatmentController
  /** The drug orders that the server has got since the doctor sat down. */
  readonly atServer: () => string[]
  private holder!: ConsultationHolder
  private closeBoard: (() => void) | undefined

  constructor(
    readonly device: TestDevice,
    private readonly patientUuid = PATIENT,
  ) {
    this.atServer = newDrugOrders(device.server, patientUuid)
  }

  get consultation() {
    return this.holder.current
  }

  get lines() {
    return this.board.tab.bucket.treatments
  }

  get recent() {
    return this.board.history?.drugOrderGroups[0]?.drugOrders ?? []
  }

  get errors() {
    return this.page.messagingService.messages.error.map(({ value }) => value)
  }

  /** Loads the page afresh. */
  async reload(): Promise<this> {
    this.page = this.device.openPage<ClinicalServices>(clinicalServices)
    const { patientUuid } = this
    await initialization(this.page, 'default')
    this.page.retrospectiveEntryService.initializeRetrospectiveEntry()
    this.holder = await consultationInitialization(this.page, { configName: 'default', patientUuid })
    await this.open()
    return this
  }

  /** Opens the consultation again from the dashboard of the same page. */
  async comeBack(): Promise<void> {
    await readAgain(this.page, { configName: 'default', patientUuid: this.patientUuid }, this.holder)
    await this.open()
  }

  /** As a move to another board does. */
  leave(): void {
    this.closeBoard?.()
    this.page.contextChangeHandler.reset()
  }

  async open(tabConfigName = 'allMedicines', settings: TreatmentSettings = {}): Promise<TreatmentController> {
    const { page, patientUuid } = this
    this.leave()
    this.board = new TreatmentController(page, {
      activeDrugOrders: await page.treatmentService.getActiveDrugOrders(patientUuid),
      consultation: this.consultation,
      earlierDrugOrders: await earlierDrugOrders(page, patientUuid, this.consultation),
      patientContext: await patientInitialization(page, patientUuid),
      tabConfigName,
      treatmentConfig: Object.assign(await page.treatmentConfig(tabConfigName), settings),
      visitHistory: await visitHistoryInitialization(page, patientUuid),
    })
    this.closeBoard = this.board.start()
    await this.loaded()
    return this.board
  }

  saved(name: string): Line {
    const order = this.board.tab.saved.find(line => line.getDisplayName()?.startsWith(name))
    if (!order) throw new Error(`The patient doesn't take ${name}`)
    return order
  }

  /** Fills the form with a drug of the hospital, or accepts a name in quotation marks as it is typed. */
  async enter(name: string, { dose = 1, days = 5, start }: Entry = {}): Promise<void> {
    const { entry } = this.board
    const [found] = name.startsWith('"') ? [] : await entry.getDrugs(name)
    if (found) entry.form.onSelect(found)
    else {
      entry.form.typeName(JSON.parse(name))
      entry.form.onAccept()
    }
    entry.form.setNumber('dose', dose)
    entry.form.setDoseUnits('Tablet(s)')
    entry.form.setFrequency('Twice a day')
    entry.form.setDurationUnit('Day(s)')
    entry.form.setNumber('duration', days)
    if (start) entry.form.startOn(start)
  }

  async add(name: string, entry?: Entry): Promise<void> {
    await this.enter(name, entry)
    this.board.entry.add()
  }

  revise(name: string, dose: number): void {
    this.board.actions.revise(this.saved(name))
    this.board.entry.form.setNumber('dose', dose)
    this.board.entry.add()
  }

  stop(name: string): Promise<void> {
    return this.board.actions.discontinue(this.saved(name))
  }

  /** Opens the tab again for what was saved, as the header does. */
  async save(): Promise<boolean> {
    const { page, holder } = this
    page.messagingService.clearAll()
    const isSaved = await new ConsultationSave(page, holder, new BoardValidation(page, holder), {
      uuid: this.patientUuid,
    }).store()
    if (isSaved) await this.open(this.board.tab.name)
    return isSaved
  }

  private loaded() {
    const { customHistory, entry, history, tab } = this.board
    const loads = [
      history?.visits,
      tab.config.isDropDown() ? entry.drugs : undefined,
      ...(customHistory?.sections.map(({ orders }) => orders) ?? []),
    ]
    return vi.waitUntil(() => loads.every(load => load?.state !== 'loading'), { interval: 2, timeout: 10_000 })
  }
}

export async function aPrescriber(platform: TestPlatform = 'online', habits?: Habits): Promise<Prescriber> {
  const server = createServer({ patients: 3, habits })
  addCases(server.hospital, [cases.treated])
  const device = await aDevice({ platform, server })
  return new Prescriber(await device.setUp('doctor')).reload()
}
