import { describe, expect, it } from 'vitest'
import { TestOrder } from '../../../common/domain/consultation/testOrder'
import { list } from '../../../common/page/model'
import type { ConceptRecord } from '../../../common/records/metadata'
import { aConcept } from '../../../common/records/testRecords'
import { OrderController } from '../orders/orderController'
import { nameOf, type Orderable } from '../orders/ordersTabInitialization'
import { aConsultation, settled } from '../testConsultation'
import { LabConceptsMapper, OtherInvestigationsConceptsMapper } from './conceptsMappers'
import { InvestigationController } from './investigationController'
import { InvestigationsSelectorController } from './investigationsSelectorController'
import type { Selectable } from './selectable'

const concept = (name: string, className: string, setMembers: ConceptRecord[] = []) =>
  aConcept(name, { uuid: name, conceptClass: { name: className }, setMembers, set: setMembers.length > 0 })
const test = (name: string) => concept(name, 'LabTest')
const panel = (name: string, ...tests: string[]) => concept(name, 'LabSet', tests.map(test))
const set = (name: string, ...members: ConceptRecord[]) => concept(name, 'ConvSet', members)

const lab = new LabConceptsMapper().map(
  set(
    'Samples',
    set('Blood', test('Urea'), panel('Kidney', 'Urea'), panel('Empty'), panel('Check-up', 'Urea', 'Sugar')),
    set('Urine', test('Sugar'), panel('Kidney', 'Albumin')),
  ),
  set('Departments', set('First', test('Urea')), set('Chemistry', test('Urea'))),
)
const other = new OtherInvestigationsConceptsMapper({ Radiology: 'Radiology Order' }).map(
  set('Other', test('Loose'), set('Radiology', test('Scan'), panel('Both')), set('Ultrasound', test('Scan'))),
  set('Categories', set('Abdomen', test('Scan'))),
)
const named = (picker: InvestigationsSelectorController | undefined, name: string) =>
  picker?.allSelectables().findLast(each => each.name === name) as Selectable

it('lists a laboratory test once with all its panels, and another investigation under each of its types', () => {
  expect(lab.map(each => [each.name, each.sample?.name, each.department?.name, each.panels?.length])).toEqual([
    ['Urea', 'Blood', 'Chemistry', 2],
    ['Sugar', 'Blood', undefined, 1],
    ['Albumin', 'Urine', undefined, 1],
  ])
  expect(other.map(({ category, orderTypeName }) => [orderTypeName, category?.name])).toEqual([
    ['Radiology Order', 'Abdomen'],
    ['Ultrasound', undefined],
  ])
  expect(new LabConceptsMapper().map()).toEqual([])
})

describe('the picker', () => {
  function aPicker(saved: string[], tests = lab) {
    const orders = list(saved.map(name => new TestOrder({ uuid: name, concept: { uuid: name, name } })))
    const picker = new InvestigationsSelectorController(
      tests,
      { filterColumn: 'sample', categoryColumn: 'department' },
      orders,
      { 'Radiology Order': 'radiology' },
    )
    return { orders, picker }
  }

  it.each([
    ['changes nothing by being opened', ['Urea', 'Kidney'], [], ['Urea', 'Kidney'], ['Kidney', 'Urea', 'Albumin']],
    [
      'lets a panel replace its tests',
      ['Urea'],
      ['Albumin', 'Kidney'],
      ['-Urea', 'Kidney'],
      ['Kidney', 'Urea', 'Albumin'],
    ],
    ['brings no test back after its panel', ['Urea'], ['Kidney', 'Kidney'], ['-Urea'], []],
    [
      'keeps a test of two panels',
      [],
      ['Kidney', 'Check-up', 'Kidney', 'Urea'],
      ['Check-up'],
      ['Check-up', 'Urea', 'Sugar'],
    ],
    [
      'withdraws a test that stands beside its panel',
      ['Kidney', 'Urea'],
      ['Urea'],
      ['Kidney', '-Urea'],
      ['Kidney', 'Urea', 'Albumin'],
    ],
    ['revives a saved order', ['Sugar'], ['Sugar', 'Sugar'], ['Sugar'], ['Sugar']],
  ])('%s', (_, saved, presses, expectedOrders, expectedMarks) => {
    const { orders, picker } = aPicker(saved)
    for (const name of presses) named(picker, name).toggle()
    expect(orders.map(({ isDiscontinued, name }) => (isDiscontinued ? `-${name}` : name))).toEqual(expectedOrders)
    expect(picker.allSelectables().flatMap(each => (each.isSelected() ? each.name : []))).toEqual(expectedMarks)
  })

  it('takes a test of two types for one order, and filters by sample', () => {
    const { orders, picker } = aPicker([], other)
    picker.selectableTests[0]?.toggle()
    expect([orders.map(({ orderTypeUuid }) => orderTypeUuid), picker.selctedSelectables().length]).toEqual([
      ['radiology'],
      1,
    ])
    picker.selectableTests[1]?.toggle()
    expect([orders.length, picker.selctedSelectables().length]).toEqual([0, 0])
    const { picker: bySample } = aPicker([])
    bySample.filterBy(bySample.filters[1])
    expect(bySample.categories.map(({ filteredTests, name }) => [name, filteredTests.length])).toEqual([
      ['Chemistry', 0],
      ['Other', 1],
    ])
  })
})

it('saves what is picked with its note, which goes with the last test but not for a panel', async () => {
  const { atServer, board, save } = await aConsultation({ platform: 'chrome-app' })
  const open = async () => {
    const opened = await board('/investigation', InvestigationController)
    await settled(opened.picker)
    return { opened, press: (name: string) => opened.toggle(named(opened.picker.value, name)) }
  }
  const first = await open()
  first.press('Urea')
  first.opened.onNoteChanged('Fasting')
  first.press('Kidney Function')
  await save()
  expect(await atServer()).toMatchObject([{ orders: ['Kidney Function'], values: ['Lab Order Notes: Fasting'] }])
  ;(await open()).press('Kidney Function')
  const orders = await board('/orders', OrderController)
  const ordered = [...(orders.activeTab?.tests.values() ?? [])].find(each => nameOf(each) === 'Bilirubin')
  orders.toggleOrderSelection(ordered as Orderable)
  await save()
  expect(await atServer()).toMatchObject([{ orders: ['Bilirubin'], values: ['Lab Order Notes: Fasting'] }])
  const second = await open()
  second.press('Bilirubin')
  expect(second.opened.noteState).toBe(false)
  second.press('Bilirubin')
  expect(second.opened.noteState).toBe(true)
  await save()
  expect(await atServer()).toMatchObject([{ orders: ['Bilirubin'], values: ['Lab Order Notes: Fasting'] }])
  // It may be withdrawn on the other board than the one that shows the note.
  ;(await board('/orders', OrderController)).toggleOrderSelection(ordered as Orderable)
  await save()
  expect(await atServer()).toMatchObject([{ orders: [], values: [] }])
})
