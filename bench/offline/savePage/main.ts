import { type RuntimeServices, runtimeServices } from '../../../app/common/appFramework/runtimeServices'
import { type StoreServices, storeServices } from '../../../app/common/offline/store/storeServices'
import { type SyncServices, syncServices } from '../../../app/common/offline/sync/syncServices'
import { createPage } from '../../../app/common/page/createPage'
import { type PageServices, pageServices } from '../../../app/common/page/services'
import type { EncounterDraft } from '../../../app/common/records/encounter'
import { anEncounter, people } from '../../../app/common/records/testRecords'
import { deviceStrategies } from '../../../app/common/strategies/device'
import type { DomainServices } from '../../../app/common/strategies/domainServices'
import { DateUtil } from '../../../app/common/util/dates/dateUtil'
import { generateUuid } from '../../../app/common/util/uuid'

type Services = PageServices & RuntimeServices & StoreServices & SyncServices & DomainServices

const DATABASE = 'Zanvik'
const OBSERVATIONS = 100
const CORRECTED = 80

/**
 * Each stands alone, as the fields of a designed form do: that is a row for each in the store, and dearer than groups.
 */
const observations = () =>
  Array.from({ length: OBSERVATIONS }, (_, field) => ({
    concept: {
      uuid: generateUuid(),
      name: `Field ${field}`,
      dataType: 'Numeric',
      conceptClass: 'Misc',
      units: 'mm Hg',
      lowNormal: 60,
      hiNormal: 90,
    },
    value: field * 7.5,
    formNamespace: 'Zanvik',
    formFieldPath: `First Visit.1/${field}-0`,
  }))

const consultation = (drugNonCoded: string, changes: Partial<EncounterDraft> = {}): EncounterDraft => ({
  patientUuid: people.meena.uuid,
  zanvikDiagnoses: [{ freeTextAnswer: 'Tired', order: 'PRIMARY', certainty: 'PRESUMED' }],
  drugOrders: [{ drugNonCoded, duration: 5 }],
  orders: [{ concept: { uuid: 'haemoglobin' } }],
  observations: observations(),
  ...changes,
})

const LONG_TERM = ['Metformin', 'Amlodipine', 'Aspirin', 'Enalapril', 'Thyroxine', 'Folic acid']
const MONTH = { duration: 30, durationUnits: 'Day(s)' }
/** The newest visits, which wait for a network. */
const UNSENT_VISITS = 4

/** What a patient in long-term care was given so many months ago. It had run out when the next visit began. */
function monthlyVisit(patientUuid: string, monthsAgo: number) {
  const [start, over] = [monthsAgo, monthsAgo - 1].map(months =>
    DateUtil.addSeconds(DateUtil.subtractDays(DateUtil.now(), months * MONTH.duration), -3600),
  )
  const sent = { effectiveStartDate: Number(start), effectiveStopDate: Number(over) - 1000 }
  const drugOrders = LONG_TERM.map(drugNonCoded => ({
    ...MONTH,
    drugNonCoded,
    dateActivated: Number(start),
    ...(monthsAgo > UNSENT_VISITS ? { ...sent, uuid: generateUuid() } : { localUuid: generateUuid() }),
  }))
  return anEncounter({ patientUuid, encounterDateTime: start?.toISOString(), drugOrders })
}

async function openPage(): Promise<Services> {
  const { services } = createPage<Services>(
    pageServices,
    runtimeServices,
    storeServices,
    syncServices,
    deviceStrategies,
  )
  const { offlineDbService: store, offlineService, session } = services
  offlineService.setAppPlatform('chrome-app')
  offlineService.setItem('dbNames', [DATABASE])
  offlineService.setItem('currentDbName', DATABASE)
  for (const name of ['metaData', DATABASE]) store.init(await store.initSchema(name))
  await store.insertReferenceData('DefaultEncounterType', 'Consultation', null)
  session.currentProvider = {
    uuid: generateUuid(),
    display: 'N-17 - Nurse Tamang',
    person: { uuid: generateUuid(), display: 'Nurse Tamang' },
    identifier: 'N-17',
  }
  return services
}

const opened = openPage()

const savePage = {
  /** Ends when the push does. */
  async saveAndPush(): Promise<unknown> {
    const { encounterService, offlinePush } = await opened
    await encounterService.create(consultation('Tea'))
    return offlinePush()
  },

  /** Milliseconds of each save: a first one, then a correction of all its values, in turns. */
  async measure(count: number) {
    const { encounterService } = await opened
    const times: number[] = []
    const saved: string[] = []
    async function timed(draft: EncounterDraft) {
      const start = performance.now()
      const { data } = await encounterService.create(draft)
      times.push(performance.now() - start)
      return data
    }
    while (times.length < count) {
      // A drug that the patient is taking can't be ordered again.
      const { encounterUuid, observations = [] } = await timed(consultation(`Tea ${generateUuid()}`))
      await timed(
        consultation(`Honey ${generateUuid()}`, {
          encounterUuid,
          observations: observations.map(each => ({ ...each, value: CORRECTED })),
        }),
      )
      saved.push(encounterUuid)
    }
    return { times, saved }
  },

  /** Milliseconds to prescribe, after so many visits, what the patient has always taken, and to read what she takes then. */
  async measureLongTermCare(visits: number, count: number) {
    const { encounterService, offlineDbService, treatmentService } = await opened
    const [saves, reads]: [number[], number[]] = [[], []]
    const patientUuid = generateUuid()
    for (let month = visits; month > 0; month--)
      await offlineDbService.insertEncounterData(monthlyVisit(patientUuid, month))
    let encounterUuid: string | undefined
    while (saves.length < count) {
      // Each further save corrects the dose.
      const dosingInstructions = { dose: saves.length + 1, doseUnits: 'mg' }
      const drugOrders = LONG_TERM.map(drugNonCoded => ({ ...MONTH, drugNonCoded, dosingInstructions }))
      const start = performance.now()
      const { data } = await encounterService.create({ patientUuid, encounterUuid, drugOrders })
      saves.push(performance.now() - start)
      const saved = performance.now()
      const active = await treatmentService.getActiveDrugOrders(patientUuid)
      reads.push(performance.now() - saved)
      encounterUuid = data.encounterUuid
      if (active.length !== LONG_TERM.length) throw new Error('The patient does not take what was prescribed')
    }
    return { saves, reads }
  },

  /** Fails unless each encounter is stored with what both its saves recorded, and waits to be sent. */
  async check(saved: readonly string[]): Promise<void> {
    const { eventQueue, offlineDbService } = await opened
    for (const uuid of saved) {
      const stored = (await offlineDbService.getEncounterByEncounterUuid(uuid))?.encounter
      const isWhole =
        stored?.drugOrders?.length === 2 &&
        stored.observations?.filter(({ value }) => value === CORRECTED).length === OBSERVATIONS
      if (!isWhole || !(await eventQueue.isUnsent(DATABASE, uuid)))
        throw new Error(`The encounter ${uuid} was not stored and queued`)
    }
  },
}

export type SavePage = typeof savePage

Object.assign(window, { savePage })
