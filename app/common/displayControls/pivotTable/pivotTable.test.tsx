import { fireEvent, screen } from '@testing-library/react'
import { expect, it, onTestFinished } from 'vitest'
import { aClinic, inpatient, longTerm, textsOf } from '../frame/testControls'
import { PivotTable } from './PivotTable'

it('runs from the oldest date, cuts long values on the screen only, and is turned on paper', async () => {
  const { asked, show } = await aClinic('online')
  const config = { obsConcepts: ['Pulse', 'Pain Score'], drugConcepts: ['Ibuprofen'], groupBy: 'encounters' }
  const table = <PivotTable patientUuid={inpatient.uuid} config={config} displayName="Stay" />
  await show(table)
  expect(textsOf('tbody tr')).toEqual([
    'Pulse (60 - 100) /min 118 ! 104 ! 96 84',
    'Pain Score (0 - 3) of 10 6 4 2 0',
    'Ibuprofen 1 Tablet(s...',
  ])
  expect(textsOf('thead th')[1]).toMatch(/^\d\d \w+ \d\d \d+:\d\d [ap]m$/)
  fireEvent.click(screen.getByRole('button', { name: '1 Tablet(s...' }))
  expect(textsOf('tbody tr').at(-1)).toContain('1 Tablet(s), Thrice a day')
  await show(table, { printed: true })
  expect(textsOf('tbody tr')[0]).toMatch(/118 ! 6 1 Tablet\(s\), Thrice a day$/)
  expect((await show(<PivotTable patientUuid={inpatient.uuid} displayName="Stay" />)).text).toBe('')
  expect(asked('/diseaseSummaryData')).toHaveLength(2)
})

it('writes measurements as its ranges are written, and leaves other texts alone', async () => {
  const { server, show } = await aClinic('online')
  const conceptDetails = [
    { fullName: 'Density', lowNormal: 1.005, hiNormal: 1.03 },
    { fullName: 'Remark', name: 'Remark' },
  ]
  const tabularData = { '2026-12-20T09:00:00.000+0000': { Density: { value: '1.015' }, Remark: { value: '1.015' } } }
  server.faults.add({ request: '*diseaseSummaryData*', status: 200, body: { conceptDetails, tabularData } })
  document.documentElement.lang = 'fr'
  onTestFinished(() => {
    document.documentElement.lang = 'en'
  })
  await show(<PivotTable patientUuid={inpatient.uuid} config={{ obsConcepts: ['Density', 'Remark'] }} />)
  expect(textsOf('tbody tr')).toEqual(['(1,005 - 1,03) 1,015', 'Remark 1.015'])
})

it('lets each table decide on its own scroll buttons', async () => {
  const { show } = await aClinic('online')
  const table = (numberOfVisits: number) => (
    <PivotTable patientUuid={longTerm.uuid} config={{ obsConcepts: ['Weight'], numberOfVisits }} displayName="Weight" />
  )
  await show(
    <>
      {table(11)} {table(12)}
    </>,
  )
  expect(
    screen.getAllByRole<HTMLButtonElement>('button', { name: 'SCROLL_RIGHT' }).map(({ disabled }) => disabled),
  ).toEqual([true, false])
})
