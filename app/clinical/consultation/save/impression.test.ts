import { expect, it } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { dashboardOf } from '../../../../tests/device/clinicalPage'
import { platforms } from '../../../../tests/device/testDevice'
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
