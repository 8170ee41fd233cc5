import { fireEvent, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it } from 'vitest'
import { aClinic, longTerm } from '../frame/testControls'
import { CustomDisplayControl } from './CustomDisplayControl'

it.each([
  [`{{ params.name | titleCase }}`, { name: 'aMINA d’souza' }, 'Amina D’souza'],
  [`[{{ params.name | titleCase }}]`, {}, '[]'],
  [`{{ params | observationValue }}`, { concept: { dataType: 'Coded' }, value: { name: 'Malaria' } }, 'Malaria'],
  [`[{{ params.none | observationValue }}]`, {}, '[]'],
])('%s is filled in', async (template, params, expected) => {
  const { show } = await aClinic('online')
  const { text } = await show(<CustomDisplayControl config={{ template }} params={params} />)
  expect(text).toBe(expected)
})

it('markup may place the form that corrects what an encounter holds', async () => {
  const { page, server, show } = await aClinic('online')
  const [encounter] = server.hospital.encounters.of(longTerm.uuid)
  const template = `<edit-observation observation="params" concept-set-name="Chronic Care Review" concept-display-name="Review"></edit-observation>`
  const params = { encounterUuid: encounter?.encounterUuid }
  await show(<CustomDisplayControl config={{ template }} params={params} />)
  fireEvent.change(await screen.findByLabelText(/Ulcer Width/), { target: { value: '1.2' } })
  await userEvent.click(screen.getByRole('button', { name: 'CLINICAL_SAVE_TRANSLATION_KEY' }))
  await waitFor(() => expect(page.navigation.go).toHaveBeenCalled())
  expect(JSON.stringify(server.journal.sentTo('zanvikencounter').at(-1)?.body)).toContain('"value":1.2')
})

it.each([
  [
    'obs-to-obs-flow-sheet',
    { templateName: 'Chronic Care Review' },
    '/flowSheet',
    { conceptSet: ['Chronic Care Review'] },
  ],
  ['chronic-treatment-chart', { drugs: ['Metformin'] }, '/regimen', { drugs: ['Metformin'] }],
])('markup gives %s its settings as a dashboard does', async (name, dashboardConfig, path, query) => {
  const { asked, show } = await aClinic('online')
  const template = `<${name} patient="patient" section='${JSON.stringify({ dashboardConfig })}'></${name}>`
  await show(<CustomDisplayControl config={{ template }} patient={longTerm} />)
  expect(asked(path).at(-1)?.query).toMatchObject(query)
})
