import { expect, it } from 'vitest'
import { aClinic, inpatient, textsOf } from '../frame/testControls'
import { ZanvikDiagnosis } from './ZanvikDiagnosis'

const names = () => textsOf('tbody th')

it('lists primary diagnoses first, and a ruled-out one only where that is wanted, never on paper', async () => {
  const { server, show } = await aClinic('online')
  const [visit] = server.hospital.encounters.of(inpatient.uuid)
  const later = {
    freeTextAnswer: 'Pleurisy',
    codedAnswer: { uuid: 'other', name: 'Other' },
    order: 'SECONDARY',
    existingObs: 'later',
  }
  if (visit) server.hospital.encounters.write({ ...visit, zanvikDiagnoses: [later] })
  const control = (showRuledOutDiagnoses?: boolean) => (
    <ZanvikDiagnosis patientUuid={inpatient.uuid} showRuledOutDiagnoses={showRuledOutDiagnoses} />
  )
  expect((await show(control())).text).toContain('RULED OUT')
  expect(names()).toEqual(['Pneumonia', 'Pleurisy', 'Tuberculosis of Lung'])
  await show(control(false))
  expect(names()).toEqual(['Pneumonia', 'Pleurisy'])
  await show(control(), { printed: true })
  expect(names()).toEqual(['Pneumonia', 'Pleurisy'])
})

it('empties "Initial" only beside a "Current" column, which always has something', async () => {
  const { server, show } = await aClinic('online')
  const made = (existingObs: string, certainty: string, latestDiagnosis?: object) => ({
    freeTextAnswer: 'Malaria',
    order: 'PRIMARY',
    existingObs,
    certainty,
    latestDiagnosis,
  })
  const body = [made('a', 'first', made('b', 'revised')), made('c', 'own', made('c', 'own')), made('d', 'alone')]
  server.faults.add({ request: '*diagnosis/search*', status: 200, body })
  const control = (latest: boolean | string) => (
    <ZanvikDiagnosis patientUuid={inpatient.uuid} config={{ showOrder: false }} showLatestDiagnosis={latest} />
  )
  for (const latest of [true, 'true']) {
    await show(control(latest))
    expect(textsOf('tbody td')).toEqual(['first', 'revised', '', 'own', '', 'alone'])
  }
  await show(control('false'))
  expect(textsOf('tbody td')).toEqual(['first', 'own', 'alone'])
})
