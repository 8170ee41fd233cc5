import { readFileSync } from 'node:fs'
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { aFormPage } from '../../../common/conceptSet/testForms'
import { getObservationsForView } from '../../../common/conceptSet/tree/observationsForView'
import { ZanvikTranslate } from '../../../common/i18n/zanvikTranslate'
import { ServicesContext } from '../../../common/page/screen'
import { anObservation } from '../../../common/records/testRecords'
import { Observations } from './Observations'

afterEach(cleanup)

it('a picture, a paper and a film are shown or linked, never as the name of their file', async () => {
  const { page } = await aFormPage()
  const files = [
    ['Image', '100/foot.png'],
    ['Image', '100/letter.pdf'],
    ['Video', '100/gait.mp4'],
  ].map(([conceptClass, value]) => {
    const concept = { uuid: 'file', name: 'File', conceptClass }
    return anObservation('File', value, { concept })
  })
  const groupMembers = getObservationsForView(files, {})
  render(
    <ServicesContext value={page}>
      <Observations groups={[{ conceptSetName: 'Visit', groupMembers }]} />
    </ServicesContext>,
  )
  const addresses = [...document.querySelectorAll('img, a, source')].map(
    element => element.getAttribute('src') ?? element.getAttribute('href'),
  )
  expect(addresses).toEqual(['foot_thumbnail.png', 'letter.pdf', 'gait.mp4'].map(name => expect.stringContaining(name)))
  expect(document.body.textContent).not.toContain('100/')
})

it("speaks the page's language: yes and no, durations, dates and decimals", async () => {
  const { page } = await aFormPage()
  const texts = JSON.parse(readFileSync('app/i18n/clinical/locale_fr.json', 'utf8'))
  const french = new ZanvikTranslate({ ...page, mergeLocaleFilesService: { load: async () => texts } })
  await french.init({ app: 'clinical', shouldMerge: false })
  await french.use('fr')
  const of = (name: string, value: unknown, more: object) =>
    anObservation(name, value, { concept: { uuid: name, name, ...more } })
  const complaint = [
    of('Complaint', { uuid: 'f', name: 'Fever' }, { dataType: 'Coded' }),
    of('Since', 3 * 24 * 60, { conceptClass: 'Duration', dataType: 'Numeric' }),
  ]
  const observations = [
    of('Coughs', true, { dataType: 'Boolean' }),
    of('Due', '2026-11-01', { dataType: 'Date' }),
    of('Temperature', 38.5, { dataType: 'Numeric', units: 'C' }),
    { ...of('Complaint Data', null, { conceptClass: 'Concept Details' }), groupMembers: complaint },
  ]
  const groupMembers = getObservationsForView(observations, {}, (key, values) => french.translate(key, values))
  const { container } = render(
    <ServicesContext value={{ ...page, $zanvikTranslate: french }}>
      <Observations groups={[{ conceptSetName: 'Visite', groupMembers }]} />
    </ServicesContext>,
  )
  await french.use('en')
  expect([...container.querySelectorAll('strong')].map(each => each.textContent)).toEqual([
    'Oui',
    '01 nov. 26',
    '38,5 C',
    'Fever depuis 3 jours',
  ])
})
