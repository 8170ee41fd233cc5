import { expect, it, vi } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { momentOf, serverDate } from '../../../../sandbox/server/hospital/dates'
import { everyObservation } from '../../../../sandbox/server/hospital/records/recordSearch'
import { dashboardOf } from '../../../../tests/device/clinicalPage'
import { platforms, type TestPlatform } from '../../../../tests/device/testDevice'
import type { EncounterTransaction } from '../../../common/records/encounter'
import { EncounterRecord } from '../../../common/strategies/recording/encounterRecord'
import { Impressions } from '../../../common/uiHelper/gallery/impressions'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { ConsultationSummaryController } from '../summary/consultationSummaryController'
import { aConsultation } from '../testConsultation'

const PATIENT = cases.longTerm

it.each([...platforms, 'online'].flatMap(platform => [0, 2].map(daysAgo => ({ platform, daysAgo }))))(
  'an impression on a picture joins the consultation that is being written: $platform, $daysAgo days ago',
  async ({ platform, daysAgo }) => {
    const { atServer, board, current, open, page, save } = await aConsultation({ platform } as { platform: 'online' })
    if (daysAgo) page.retrospectiveEntryService.resetRetrospectiveEntry(DateUtil.subtractDays(DateUtil.now(), daysAgo))
    ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Rest')
    await save()
    await open(dashboardOf(PATIENT))
    const impressions = new Impressions(page, PATIENT.uuid, 'x-ray')
    impressions.text = 'Clear lungs'
    await impressions.saveImpression()
    expect(impressions.hasFailed).toBe(false)

    const summary = await board('/consultation', ConsultationSummaryController)
    expect(current().consultationNote.value).toBe('Rest')
    summary.onNoteChanged('Walk')
    await save()
    expect(await atServer()).toMatchObject([{ values: ['Consultation Note: Walk', 'Impression: Clear lungs'] }])
  },
)

const INPATIENT = cases.inpatient

/** He has gone home since his X-ray was taken. */
async function anXrayOfThen(platform: TestPlatform) {
  const consultation = await aConsultation({ platform, patient: INPATIENT })
  const { device, open, page } = consultation
  const { encounters, visits } = device.server.hospital
  const stay = String(visits.current().find(({ patient: { uuid } = {} }) => uuid === INPATIENT.uuid)?.uuid)
  const close = (uuid: string, stopDatetime: Date) =>
    visits.write({ ...visits.find(uuid), uuid, stopDatetime: serverDate(stopDatetime) })
  close(stay, DateUtil.subtractDays(device.time, 1))
  const findings = () =>
    encounters.of(INPATIENT.uuid).flatMap(({ observations = [] }) => everyObservation(observations))
  const picture = String(findings().find(({ value }) => value === 'samples/chest.svg')?.uuid)
  await open(dashboardOf(INPATIENT))
  return { ...consultation, close, findings, impressions: new Impressions(page, INPATIENT.uuid, picture), stay }
}

it.each([...platforms, 'online'] as const)(
  'impressions on the X-ray of somebody who has gone home go into its visit, by their own time: %s',
  async platform => {
    const { device, findings, impressions, page, stay } = await anXrayOfThen(platform)
    const { encounters, visits } = device.server.hospital
    const began = device.time
    // The answer to the first is lost.
    device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, afterStoring: true, times: 1 })
    for (const text of ['Clear lungs', 'No fluid']) {
      impressions.text = text
      await impressions.saveImpression()
      if (impressions.hasFailed) await impressions.saveImpression()
      if (platform !== 'online') await device.synchronise()
    }

    const standing = () => findings().filter(({ targetObsRelation, voided }) => targetObsRelation && !voided)
    const values = () => standing().map(({ value }) => value)
    expect(values()).toEqual(expect.arrayContaining(['Clear lungs', 'No fluid']))
    for (const { encounterUuid, observationDateTime } of standing()) {
      expect(encounters.find(String(encounterUuid))?.visitUuid).toBe(stay)
      expect(Number(momentOf(observationDateTime))).toBeGreaterThan(Number(began) - 1000)
    }

    const first = standing().find(({ value }) => value === 'Clear lungs')
    const { data } = await page.encounterService.findByEncounterUuid(String(first?.encounterUuid))
    const { encounterTypeUuid, observations = [] } = data as EncounterTransaction
    const edited = observations.map(each => ({ ...each, value: 'Clear' }))
    const correction = { patientUuid: INPATIENT.uuid, encounterTypeUuid, observations: edited }
    await new EncounterRecord(page, { loaded: data as EncounterTransaction }).save(correction)
    if (platform !== 'online') await device.synchronise()
    expect(values().sort()).toEqual(['Clear', 'No fluid'])
    expect(visits.of(INPATIENT.uuid).filter(({ stopDatetime }) => !stopDatetime)).toEqual([])
  },
)

type Xray = Awaited<ReturnType<typeof anXrayOfThen>>
type Step = (xray: Xray) => unknown

const consult: Step = async ({ board, open, save }) => {
  ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Rest')
  await save()
  await open(dashboardOf(INPATIENT))
}
const send: Step = ({ device }) => device.synchronise()
const openVisits = ({ device }: Xray) =>
  device.server.hospital.visits.of(INPATIENT.uuid).filter(({ stopDatetime }) => !stopDatetime)
const comeAgain: Step = ({ device }) => {
  const start = DateUtil.subtractSeconds(device.time, 600)
  device.server.hospital.visits.open({ patientUuid: INPATIENT.uuid, type: 'OPD', start })
}
const leave: Step = xray => {
  for (const { uuid } of openVisits(xray)) xray.close(uuid, xray.device.time)
}
const answered: Step = ({ device }) =>
  vi.waitUntil(() => device.server.journal.requests.some(({ path, status }) => path.includes('/obs/') && status))
const hang: Step = ({ device }) => void device.server.faults.hold('GET *')
const answerSlowly: Step = ({ device }) => void device.server.faults.add({ request: 'GET *', delay: 1000 })

it.each<{ when: string; before?: Step[]; meanwhile?: Step[]; place?: 'consultation' | 'openVisit' }>([
  { when: "today's consultation is not sent yet", before: [consult], place: 'consultation' },
  {
    when: 'it is sent meanwhile, and the server hangs then',
    before: [consult],
    meanwhile: [answered, send, hang],
    place: 'consultation',
  },
  { when: 'its visit has been closed since', before: [consult, send, leave] },
  { when: 'its visit has been closed before it is sent', before: [comeAgain, consult, leave] },
  { when: 'he leaves while it is written', before: [comeAgain], meanwhile: [answered, leave] },
  { when: 'he comes again while it is written', meanwhile: [answered, comeAgain], place: 'openVisit' },
  { when: 'each answer takes a second', before: [answerSlowly] },
  { when: 'the server hangs once the writing has begun', meanwhile: [answered, hang] },
])(
  'a device puts an impression on an older X-ray where it belongs when $when',
  async ({ before = [], meanwhile = [], place }) => {
    const xray = await anXrayOfThen('chrome-app')
    const { device, findings, impressions, stay } = xray
    for (const step of before) await step(xray)
    device.server.journal.clear()
    const began = device.time
    impressions.write('Clear lungs')
    for (const step of meanwhile) await step(xray)
    await impressions.saveImpression()
    device.server.faults.clear()
    await device.synchronise()

    const holderOf = (text: string) => {
      const uuid = findings().find(({ value }) => value === text)?.encounterUuid
      return device.server.hospital.encounters.find(String(uuid))
    }
    const { encounterUuid, visitUuid } = holderOf('Rest') ?? {}
    const others = openVisits(xray).flatMap(({ uuid }) => (uuid === visitUuid ? [] : uuid))
    const places = { consultation: { encounterUuid }, openVisit: { visitUuid: others[0] } }
    expect(holderOf('Clear lungs')).toMatchObject(place ? places[place] : { visitUuid: stay })
    expect(others).toHaveLength(place === 'openVisit' ? 1 : 0)
    const made = findings().find(({ value }) => value === 'Clear lungs')?.observationDateTime
    expect(Number(momentOf(made))).toBeGreaterThan(Number(began) - 1000)
  },
)
