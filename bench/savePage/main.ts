/*
 * Starts the app's services in a page without screens, opens local databases for them, and puts on
 * the window a function that times saves of a large consultation. That function saves one
 * consultation untimed and starts a push before its clock first runs, so the timed saves compete
 * with a push that is under way. The answer of each save is handed to the next turn, because a
 * correction needs the uuid and the observations of the save before it.
 */
import { type RuntimeServices, runtimeServices } from '../../app/common/appFramework/runtimeServices'
import { type StoreServices, storeServices } from '../../app/common/offline/store/storeServices'
import { type SyncServices, syncServices } from '../../app/common/offline/sync/syncServices'
import { createPage } from '../../app/common/page/createPage'
import { type PageServices, pageServices } from '../../app/common/page/services'
import type { EncounterDraft } from '../../app/common/records/encounter'
import { anObservation, people } from '../../app/common/records/testRecords'
import { deviceStrategies } from '../../app/common/strategies/device'
import type { DomainServices } from '../../app/common/strategies/domainServices'
import { generateUuid } from '../../app/common/util/uuid'

type Services = PageServices & RuntimeServices & StoreServices & SyncServices & DomainServices

const DATABASE = 'Zanvik'
/**
 * The observation of the form itself counts too: 100 / 5 gives 20 forms, and each has 4 fields and
 * itself, so 20 × 5 = 100.
 */
const OBSERVATIONS = 100

/** Twenty forms of five fields, as a thorough first visit fills them. */
const observations = () =>
  Array.from({ length: OBSERVATIONS / 5 }, (_, form) => {
    const fields = Array.from({ length: 4 }, (_, field) => ({ ...anObservation(`Field ${form}.${field}`, field * 7.5), uuid: undefined }))
    return { ...anObservation(`Form ${form}`, null, { groupMembers: fields }), uuid: undefined }
  })

const consultation = (encounterUuid?: string): EncounterDraft => ({
  encounterUuid,
  patientUuid: people.meena.uuid,
  visitUuid: generateUuid(),
  zanvikDiagnoses: [{ freeTextAnswer: 'Tired', order: 'PRIMARY', certainty: 'PRESUMED' }],
  drugOrders: [{ drug: { uuid: 'iron' }, duration: 5 }],
  orders: [{ concept: { uuid: 'haemoglobin' } }],
  observations: observations(),
})

async function openPage(): Promise<Services> {
  const { services } = createPage<Services>(pageServices, runtimeServices, storeServices, syncServices, deviceStrategies)
  const { offlineDbService: store, offlineService, session } = services
  offlineService.setAppPlatform('chrome-app')
  offlineService.setItem('dbNames', [DATABASE])
  offlineService.setItem('currentDbName', DATABASE)
  for (const name of ['metaData', DATABASE]) store.init(await store.initSchema(name))
  await store.insertReferenceData('DefaultEncounterType', 'Consultation', null)
  session.currentProvider = { uuid: 'nurse' }
  return services
}

/** Milliseconds of each save: first saves and corrections in turns, while a push waits for the server. */
async function measure(count: number): Promise<number[]> {
  const { encounterService, offlinePush } = await openPage()
  let last = (await encounterService.create(consultation())).data
  // Not awaited, as the timed saves would then be held back for as long as the server hangs.
  void offlinePush()
  const times: number[] = []
  for (let number = 0; number < count; number++) {
    // Odd turns correct what the turn before has saved, so turn 1 corrects the encounter of turn 0
    // and turn 2 starts a new one. The draft is made before the clock starts, so building its 100
    // observations is not counted.
    const draft: EncounterDraft = number % 2 ? { ...consultation(last.encounterUuid), observations: last.observations } : consultation()
    const start = performance.now()
    last = (await encounterService.create(draft)).data
    times.push(performance.now() - start)
  }
  return times
}

// The names of a module are not global, and the benchmark calls this function by its bare name
// from page.evaluate.
Object.assign(window, { measure })
