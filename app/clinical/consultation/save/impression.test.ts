import { expect, it } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { momentOf, serverDate } from '../../../../sandbox/server/hospital/dates'
import { everyObservation } from '../../../../sandbox/server/hospital/records/recordSearch'
import { dashboardOf } from '../../../../tests/device/clinicalPage'
import { platforms } from '../../../../tests/device/testDevice'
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

it.each([...platforms, 'online'] as const)(
  'impressions on the X-ray of somebody who has gone home go into its visit, by their own time: %s',
  async platform => {
    const patient = cases.inpatient
    const { device, open, page } = await aConsultation({ platform, patient })
    const { encounters, visits } = device.server.hospital
    const stay = visits.current().find(({ patient: { uuid } = {} }) => uuid === patient.uuid)
    visits.write({ ...stay, uuid: String(stay?.uuid), stopDatetime: serverDate(DateUtil.subtractDays(device.time, 1)) })
    const findings = () =>
      encounters.of(patient.uuid).flatMap(({ observations = [] }) => everyObservation(observations))
    const picture = String(findings().find(({ value }) => value === 'samples/chest.svg')?.uuid)
    await open(dashboardOf(patient))

    const impressions = new Impressions(page, patient.uuid, picture)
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
      expect(encounters.find(String(encounterUuid))?.visitUuid).toBe(stay?.uuid)
      expect(Number(momentOf(observationDateTime))).toBeGreaterThan(Number(began) - 1000)
    }

    const first = standing().find(({ value }) => value === 'Clear lungs')
    const { data } = await page.encounterService.findByEncounterUuid(String(first?.encounterUuid))
    const { encounterTypeUuid, observations = [] } = data as EncounterTransaction
    const edited = observations.map(each => ({ ...each, value: 'Clear' }))
    const correction = { patientUuid: patient.uuid, encounterTypeUuid, observations: edited }
    await new EncounterRecord(page, { loaded: data as EncounterTransaction }).save(correction)
    if (platform !== 'online') await device.synchronise()
    expect(values().sort()).toEqual(['Clear', 'No fluid'])
    expect(visits.of(patient.uuid).filter(({ stopDatetime }) => !stopDatetime)).toEqual([])
  },
)
