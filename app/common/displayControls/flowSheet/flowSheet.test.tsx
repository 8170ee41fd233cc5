import { fireEvent, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { aClinic, longTerm, textOf, textsOf } from '../frame/testControls'
import { ObsToObsFlowSheet } from './ObsToObsFlowSheet'

const cell = (name: string, dataType: string, ...values: unknown[]) => ({
  [name]: values.map(value => ({
    concept: { name, dataType, conceptClass: dataType },
    value,
    valueAsString: 'Second',
    abnormal: value === 72,
    encounterDateTime: '2026-03-01T09:30:00.000+0000',
  })),
})
const coded = (name: string, source: string) => ({
  name,
  shortName: `${name} (short)`,
  mappings: [{ source, code: name.toUpperCase() }],
})

const SHEET = {
  headers: [
    { name: 'Month' },
    { ...coded('Pulse', 'Headings'), units: '/min', hiNormal: 70 },
    coded('Signs', 'Elsewhere'),
    ...['Diagnosed In', 'Fasting', 'Film'].map(name => ({ name })),
  ],
  rows: [
    {
      columns: {
        ...cell('Month', 'Numeric', 2),
        ...cell('Pulse', 'Numeric', 72),
        ...cell('Signs', 'Coded', coded('Fever', 'Values'), coded('Cough', 'Headings')),
        ...cell('Diagnosed In', 'Date', '2019-03-05'),
        ...cell('Fasting', 'Boolean', false),
        ...cell('Film', 'Image', 'chest.png', 'report.pdf'),
      },
    },
  ],
}

it('names columns and values by their sources, the key first, either way round; a row without a date of its own is dated', async () => {
  const { server, show } = await aClinic('online')
  server.faults.add({ request: '*flowSheet*', status: 200, body: SHEET })
  const config = { templateName: 'Unknown', groupByConcept: 'Diagnosed In' }
  const section = {
    title: 'Sheet',
    headingConceptSource: 'Headings',
    dataConceptSource: 'Values',
    dashboardConfig: config,
    expandedViewConfig: { ...config, pivotOn: 'column' },
  }
  await show(<ObsToObsFlowSheet patient={longTerm} section={section} isOnDashboard />)
  expect(textsOf('tr')).toEqual([
    'Month Diagnosed In PULSE (/min) (< 70) Signs (short) Fasting Film',
    'Second Mar 19 72 ! FEVER, Cough (short) OBS_BOOLEAN_NO_KEY',
  ])
  fireEvent.click(screen.getByRole('button', { name: 'Film' }))
  expect(textOf(screen.getByRole('dialog'))).toContain('Pulse: 72 Signs: FEVER, Cough (short) Diagnosed In: Mar 19')
  expect(screen.getByRole('dialog').querySelector('img')?.getAttribute('src')).toBe('/document_images/chest.png')
  expect(screen.getByRole('link').getAttribute('href')).toBe('/document_images/report.pdf')

  await show(<ObsToObsFlowSheet patient={longTerm} section={section} />)
  expect(textsOf('tr').slice(0, 3)).toEqual(['Month 2', 'Diagnosed In Mar 19', 'PULSE (/min) (< 70) 72 !'])
  const byPulse = { ...section, expandedViewConfig: { groupByConcept: 'Pulse' } }
  await show(<ObsToObsFlowSheet patient={longTerm} section={byPulse} />)
  expect(textsOf('td')[0]).toBe('72 ! 01 Mar 26')
  // Paper has none of the page's styles.
  expect(document.querySelector('td br + small')?.textContent).toBe('01 Mar 26')
})
