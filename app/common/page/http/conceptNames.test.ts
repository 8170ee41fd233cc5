/*
 * Checks, on a whole test device against a sandbox server that answers in the user's language,
 * that concepts reach the page under the English names that settings use. One helper makes server,
 * device and open page; the tests then ask the page's own services, so the renaming shows only in
 * its results. The word of the user's language is expected as the short name.
 */
import { expect, it } from 'vitest'
import { createServer } from '../../../../sandbox/server'
import { addCases, cases } from '../../../../sandbox/server/hospital/cases'
import { aDevice, type TestPlatform } from '../../../../tests/device/testDevice'
import type { ConceptRecord } from '../../records/metadata'

const { uuid: patientUuid } = cases.longTerm

async function aPage(platform: TestPlatform, language: string) {
  const server = createServer({ patients: 3, habits: { answersInUsersLanguage: true } })
  addCases(server.hospital, [cases.longTerm])
  const device = await (await aDevice({ platform, language, server })).setUp()
  return { device, page: device.openPage() }
}

it.each(['online', 'chrome-app', 'android'] as const)(
  'on %s concepts are found by the names that settings have for them, and shown in the language of the user',
  async platform => {
    const { page } = await aPage(platform, 'fr')
    const { data } = await page.observationsService.find({ patientUuid, conceptNames: ['Pulse'], numberOfVisits: 1 })
    expect(data.map(({ concept }) => concept)).toMatchObject([{ name: 'Pulse', shortName: 'Pulse (fr)' }])
    // The name of a definition is a record, not a text as in the observation above, and is renamed
    // separately.
    const [vitals] = (await page.conceptSetService.getConcept({ name: 'Vitals', v: 'full' })).data.results
    const [pulse] = vitals?.setMembers ?? []
    expect([vitals?.name.name, pulse?.name.name]).toEqual(['Vitals', 'Pulse Data'])
  },
)

it('a device that was set up in one language goes on in the other', async () => {
  const { device } = await aPage('chrome-app', 'es')
  // Comes before the page is opened: the device was set up in Spanish, and only the new page is
  // English.
  device.speak('en')
  const page = device.openPage()
  const { data } = await page.observationsService.find({ patientUuid, conceptNames: ['Pulse'], numberOfVisits: 1 })
  expect(data).toMatchObject([{ concept: { name: 'Pulse' } }])
})

it('a table of observations has its columns under the names of their heads', async () => {
  const { page } = await aPage('online', 'fr')
  const { data } = await page.observationsService.findFlowSheet({ patientUuid, conceptSet: 'Vitals' } as never)
  const { headers, rows } = data as { headers: ConceptRecord[]; rows: { columns: object }[] }
  expect(headers.map(({ name }) => name)).toContain('Pulse')
  // A column left under its French name would match no head; the order counts too.
  expect(Object.keys(rows[0]?.columns ?? {})).toEqual(headers.map(({ name }) => name))
})
