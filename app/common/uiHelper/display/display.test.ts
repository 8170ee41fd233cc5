import { expect, it } from 'vitest'
import { displayFilters } from './displayFilters'
import { DocumentImage } from './documentImage'
import { VisitSummary, type VisitSummaryRecord } from './visitSummary'

const constants = {
  hostURL: 'https://emr.example',
  documentsPath: '/document_images',
  dateDisplayFormat: 'DD-MMM-YYYY',
} as const
const filters = displayFilters(constants)
const afternoon = new Date(2015, 2, 5, 14, 30)

it.each([
  ['zanvikDate', afternoon, '05 Mar 15'],
  ['zanvikDate', String(afternoon.getTime()), '05 Mar 15'],
  ['zanvikDate', 'yesterday', 'yesterday'],
  ['zanvikDate', '', null],
  ['zanvikDateTime', afternoon, '05 Mar 15 2:30 pm'],
  ['zanvikTime', afternoon, '2:30 pm'],
  ['zanvikDateInStrictMode', '2015-03-05', '05 Mar 15'],
  ['zanvikDateInStrictMode', '05/03/2015', '05/03/2015'],
  ['reverse', [1, 2, 3], [3, 2, 1]],
  ['thumbnail', 'ward.7/100/scan.v2.jpeg', 'https://emr.example/document_images/ward.7/100/scan.v2_thumbnail.jpeg'],
  ['thumbnail', 'x ray#1?', 'https://emr.example/document_images/x%20ray%231%3F'],
  ['thumbnail', '../a.png', 'https://emr.example/document_images/a_thumbnail.png'],
  ['thumbnail', '', undefined],
  ['formatDecimalValues', '2.0 mg, 100 ml, 1.05 g', '2 mg, 100 ml, 1.05 g'],
  ['formatDecimalValues', null, null],
] as const)('%s of %j is %j', (name, value, shown) => {
  expect((filters[name] as (value: unknown) => unknown)(value)).toEqual(shown)
})

it('counts whole days', () => {
  expect([filters.days(0, 86400000), filters.days(0, 86399999)]).toEqual([1, 0])
})

it('tells where a visit stands', () => {
  const answers = (details: VisitSummaryRecord) => {
    const visit = new VisitSummary(details)
    return [
      visit.isAdmitted(),
      visit.isDischarged(),
      visit.hasBeenAdmitted(),
      visit.getAdmissionEncounterUuid(),
      visit.getDischargeEncounterUuid(),
    ]
  }
  expect(answers({ admissionDetails: { uuid: 'a' } })).toEqual([true, false, true, 'a', undefined])
  expect(answers({ admissionDetails: {} })).toEqual([false, false, false, undefined, undefined])
  expect(answers({ admissionDetails: { uuid: 'a' }, dischargeDetails: { uuid: 'd' } })).toEqual([
    true,
    true,
    false,
    'a',
    'd',
  ])
})

it('titles a document and finds its small picture', () => {
  const referral = { concept: { name: 'Referral' }, obsDatetime: afternoon, src: 'a/b.jpg' }
  expect(new DocumentImage(referral, constants)).toMatchObject({
    title: 'Referral, 05-Mar-2015',
    thumbnail: 'a/b_thumbnail.jpg',
  })
  expect(new DocumentImage({}, constants)).toMatchObject({ title: '', thumbnail: null })
})
