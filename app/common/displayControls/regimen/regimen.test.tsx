import { expect, it } from 'vitest'
import { aClinic, longTerm, textsOf } from '../frame/testControls'
import { ChronicTreatmentChart } from './ChronicTreatmentChart'
import { DrugOrderDetails } from './DrugOrderDetails'

it('charts doses as they were given, without the dates on which there are none', async () => {
  const { server, show } = await aClinic('online')
  const headers = [
    { name: 'Isoniazid', mappings: [{ source: 'Codes', code: 'H' }] },
    { name: 'Rifampicin', shortName: 'Rif' },
  ]
  const row = (month: number, Isoniazid: unknown, Rifampicin?: unknown) => ({
    month,
    date: `2026-0${month}-01`,
    drugs: { Isoniazid, Rifampicin },
  })
  const rows = [row(1, '', null), row(2, 0.5, '2.0'), row(3, 'Stop', null)]
  server.faults.add({ request: '*drugOGram*', status: 200, body: { headers, rows } })
  await show(<ChronicTreatmentChart patient={longTerm} section={{ headingConceptSource: 'Codes' }} />)
  expect(textsOf('tr')).toEqual(['Month Date H Rif', '2 01 Feb 26 0.5 2', '3 01 Mar 26 Stop'])
})

it('can list only the drugs that are taken or will be, the oldest first', async () => {
  const { show } = await aClinic('online')
  await show(<DrugOrderDetails patient={longTerm} section={{ dashboardConfig: { showOnlyActive: true } }} />)
  expect(textsOf('tbody th').at(-1)).toBe('Amlodipine 5 mg Tablet DRUG_IS_SCHEDULED_KEY')
  expect(textsOf('tbody th').sort()).toEqual([
    'Amlodipine 5 mg Tablet DRUG_IS_ACTIVE_KEY',
    'Amlodipine 5 mg Tablet DRUG_IS_SCHEDULED_KEY',
    'Metformin 500 mg Tablet DRUG_IS_ACTIVE_KEY',
  ])
})

it('tells which of the drugs are only for when they are needed', async () => {
  const { server, show } = await aClinic('online')
  const drug = (name: string, asNeeded: boolean) => ({
    drug: { uuid: name, name },
    dosingInstructions: { dose: 1, doseUnits: 'ml', frequency: 'Thrice a day', asNeeded },
  })
  server.faults.add({ request: '*drugOrderDetails*', status: 200, body: [drug('Morphine', true), drug('Zinc', false)] })
  await show(<DrugOrderDetails patient={longTerm} section={{}} />)
  expect(textsOf('tbody td:nth-of-type(3)').sort()).toEqual(['Thrice a day', 'Thrice a day, MEDICATION_AS_NEEDED'])
})
