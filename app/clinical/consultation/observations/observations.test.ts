import { expect, it } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { conceptUuid } from '../../../../sandbox/server/hospital/dictionary'
import { platforms } from '../../../../tests/device/testDevice'
import type { ConceptSetSection } from '../../../common/conceptSet/sections/conceptSetSection'
import { DateUtil, type DateValue } from '../../../common/util/dates/dateUtil'
import { ConsultationSummaryController } from '../summary/consultationSummaryController'
import { aConsultation } from '../testConsultation'
import { ConceptSetPageController } from './conceptSetPageController'
import { isShown } from './templateCatalogue'

const ROUTE = '/concept-set-group/observations'

const offered = (page: ConceptSetPageController, label: string) =>
  page.filterTemplates().find(template => template.label === label) as ConceptSetSection
const selected = ({ catalogue }: ConceptSetPageController) =>
  catalogue.selection.filter(isShown).map(({ label }) => label)

/** Adds a template, and writes into one of its fields. */
async function enter(page: ConceptSetPageController, label: string, field: string, value: number) {
  page.addTemplate(offered(page, label))
  const section = page.catalogue.selection.findLast(each => each.label === label) as ConceptSetSection
  await section.open({ patient: page.patient })
  const node = section.form?.rootObservation?.groupMembers.find(({ concept }) => concept.name === field)
  Object.assign(node ?? {}, { value })
  return section
}

it('knows its selection when it is opened again, and adds a removed template in its old place', async () => {
  const { board } = await aConsultation()
  const nutrition = await enter(await board(ROUTE, ConceptSetPageController), 'Nutrition', 'Weight', 50)
  await board('/diagnosis', class {})
  const page = await board(ROUTE, ConceptSetPageController)
  page.addTemplate(offered(page, 'Nutrition'))
  page.addTemplate(offered(page, 'Triage'))
  expect([selected(page), page.canAdd(nutrition)]).toEqual([['Vitals', 'Nutrition', 'Triage'], false])
  nutrition.empty()
  page.consultation.searchParameter = 'NUT'
  expect(page.filterTemplates()).toEqual([nutrition])
  page.addTemplate(nutrition)
  expect([selected(page), page.catalogue.selection.length]).toEqual([['Vitals', 'Nutrition', 'Triage'], 3])
  expect(page.consultation.searchParameter).toBe('')
})

it('names settings of a template that there is not, and further ones of the same', async () => {
  const extension = (conceptName: string) => ({
    extensionPointId: 'org.zanvik.clinical.conceptSetGroup.observations',
    type: 'config',
    extensionParams: { conceptName },
  })
  const files = { 'extension.json': { one: extension('Vitals'), two: extension('Vitals'), slip: extension('Vital') } }
  const { board, errors } = await aConsultation({ files })
  await board(ROUTE, ConceptSetPageController)
  expect(errors()).toEqual([
    expect.stringMatching(/^.*Another .* "Vitals", in clinical.extension.json: two.extensionParams.conceptName$/),
    expect.stringMatching(/^.*no member "Vital", in clinical.extension.json: slip.extensionParams.conceptName$/),
  ])
})

it.each(
  [...platforms, 'online' as const].flatMap(platform => [
    { platform, visit: 'the open visit', patient: cases.inpatient, type: 'IPD' },
    { platform, visit: 'the visit that this will begin', patient: cases.longTerm, type: 'OPD' },
  ]),
)(
  'on $platform templates know the type of $visit before the first save, also for an earlier day',
  async ({ platform, patient, type }) => {
    const { board, device, open, page } = await aConsultation({ platform, patient })
    const typeKnown = async (day: DateValue) => {
      await open('/default/patient/search')
      page.retrospectiveEntryService.resetRetrospectiveEntry(day)
      const { catalogue } = await board(ROUTE, ConceptSetPageController)
      return (catalogue.context as { readonly visitType?: { readonly name: string } }).visitType?.name
    }
    const today = DateUtil.today()
    const arrival = DateUtil.getDate(device.server.hospital.visits.of(patient.uuid)[0]?.startDatetime as string)
    expect([
      await typeKnown(today),
      await typeKnown(DateUtil.subtractDays(today, 3)),
      await typeKnown(arrival),
      await typeKnown(DateUtil.subtractDays(arrival, 1)),
    ]).toEqual([type, type, type, 'OPD'])
  },
)

it("offers on the board of each group what that group's rules allow, over one selection", async () => {
  const extension = (group: string, conceptName: string, settings: object) => ({
    id: `${group}.${conceptName}`,
    extensionPointId: `org.zanvik.clinical.conceptSetGroup.${group}`,
    type: 'config',
    extensionParams: { conceptName, ...settings },
  })
  const never = { showIf: ['return false;'] }
  const extensions = [
    extension('observations', 'Nutrition', never),
    extension('observations', 'Vitals', { default: true }),
    extension('ward', 'Second Vitals', never),
  ]
  const { atServer, board, save } = await aConsultation({ files: { 'extension.json': { ...extensions } } })
  const ward = () => board('/concept-set-group/ward', ConceptSetPageController)
  const isOffered = (page: ConceptSetPageController) =>
    ['Nutrition', 'Second Vitals'].map(label => Boolean(offered(page, label)))
  const first = await board(ROUTE, ConceptSetPageController)
  await enter(first, 'Second Vitals', 'Pulse', 70)
  const second = await ward()
  expect([first, second].map(isOffered)).toEqual([
    [false, true],
    [true, false],
  ])
  await enter(second, 'Nutrition', 'Height', 160)
  expect(second.canAdd(offered(second, 'Vitals'))).toBe(false)
  await save()
  expect(await atServer()).toMatchObject([{ values: ['Height: 160', 'Pulse: 70'] }])
  expect(selected(await board(ROUTE, ConceptSetPageController))).toEqual(['Vitals', 'Second Vitals'])
  expect(selected(await ward())).toEqual(['Vitals', 'Second Vitals', 'Nutrition'])
})

it('saves nothing while a file of a data-defined form is on its way', async () => {
  const { board, errors, save } = await aConsultation()
  const page = await board(ROUTE, ConceptSetPageController)
  const card = page.catalogue.forms.value?.find(({ label }) => label === 'Pregnancy Card')
  await card?.open({ patient: page.patient })
  const arrive = card?.component?.getState().form.awaitFile()
  await save()
  expect(errors()).toEqual(['A file is still being sent. Wait until it is there.'])
  arrive?.()
  await save()
  expect(errors()).toEqual([])
})

it('brings back every saved section after a save, in the order of the save, and opens the last one shown', async () => {
  const { atServer, board, page: services, save } = await aConsultation({ platform: 'android' })
  const first = await board(ROUTE, ConceptSetPageController)
  await enter(first, 'Second Vitals', 'Pulse', 70)
  await enter(first, 'Nutrition', 'Height', 160)
  first.consultation.shownLast = await enter(first, 'Second Vitals', 'Pulse', 90)
  const summary = await board('/consultation', ConsultationSummaryController)
  const values = summary.groupedObservations.map(({ groupMembers }) => groupMembers)
  expect(values).toMatchObject([[{ value: 70 }], [{ value: 90 }], [{ value: 160 }]])
  await save()
  const again = await board(ROUTE, ConceptSetPageController)
  expect(selected(again)).toEqual(['Vitals', 'Second Vitals', 'Second Vitals', 'Nutrition'])
  const open = again.catalogue.selection.filter(({ klass }) => klass)
  expect(open).toMatchObject([{ observations: [{ groupMembers: [{ value: 90 }] }] }])
  await save()
  services.offlineService.setItem('templatePreference', {
    patientUuid: again.patient.uuid,
    templates: ['Nutrition', 'Gone'],
  })
  expect(selected(await board(ROUTE, ConceptSetPageController))).toEqual([
    'Vitals',
    'Nutrition',
    'Second Vitals',
    'Second Vitals',
  ])
  expect(await atServer()).toMatchObject([{ values: ['Height: 160', 'Pulse: 70', 'Pulse: 90'] }])
})

it('shows what is recorded in a template that the hospital has renamed since', async () => {
  const { board, device, save } = await aConsultation({ platform: 'android' })
  await enter(await board(ROUTE, ConceptSetPageController), 'Nutrition', 'Height', 160)
  await save()
  const stored = await device.store.getConceptByName('Nutrition')
  const [concept] = stored?.data.results ?? []
  const name = { name: 'Growth and diet', display: 'Growth and diet' }
  if (concept) await device.store.insertConceptAndUpdateHierarchy({ results: [{ ...concept, name, names: [] }] })
  expect(selected(await board(ROUTE, ConceptSetPageController))).toEqual(['Vitals', 'Growth and diet'])
})

it('shows what is recorded in a template that has replaced another of its name', async () => {
  const { board, device, save } = await aConsultation({ platform: 'android' })
  const [all] = (await device.store.getConceptByName('All Observation Templates'))?.data.results ?? []
  const setMembers = all?.setMembers?.map(set => (set.name.name === 'Nutrition' ? { ...set, uuid: 'next' } : set))
  if (all) await device.store.insertConceptAndUpdateHierarchy({ results: [{ ...all, setMembers }] })
  await enter(await board(ROUTE, ConceptSetPageController), 'Nutrition', 'Height', 160)
  await save()
  expect(selected(await board(ROUTE, ConceptSetPageController))).toEqual(['Vitals', 'Nutrition'])
})

it('shows only the templates of a program, and goes on without the forms until they can be read', async () => {
  const { board, device } = await aConsultation()
  const { faults } = device.server
  faults.add({ request: '*/v1/form', cut: true, times: 1 })
  await board('/consultation?programUuid=tb', class {})
  const body = { results: [{ mappings: [{ uuid: conceptUuid('Nutrition') }] }] }
  faults.add({ request: '*/entitymapping', status: 200, body })
  const page = await board(`${ROUTE}?programUuid=tb`, ConceptSetPageController)
  expect([selected(page), page.catalogue.missing?.state, offered(page, 'Triage')]).toEqual([
    ['Nutrition'],
    'needsServer',
    undefined,
  ])
  await page.load()
  expect([selected(page), page.catalogue.missing, offered(page, 'Triage').label]).toEqual([
    ['Nutrition'],
    undefined,
    'Triage',
  ])
})
