// @vitest-environment node
import { expect, it } from 'vitest'
import type { EncounterTransaction, ObservationRecord } from '../../app/common/records/encounter'
import { anEncounter, anObservation } from '../../app/common/records/testRecords'
import { conceptUuid } from './hospital/dictionary'
import { type Habits, standardHabits } from './hospital/habits'
import { createServer } from './index'

const V1 = '/openmrs/ws/rest/v1'

/** A doctor's requests to a server of its own. */
function aClient(habits: Partial<Habits> = {}) {
  const server = createServer({ patients: 3, habits: { ...standardHabits, ...habits } })
  const headers = { Cookie: server.signIn('doctor') }
  async function ask(path: string, body?: unknown) {
    const options = body ? { method: 'POST', body: JSON.stringify(body) } : {}
    const answer = await server.app.request(V1 + path, { headers, ...options })
    return { status: answer.status, data: JSON.parse((await answer.text()) || 'null') }
  }
  const save = async (encounter: Partial<EncounterTransaction>) =>
    (await ask('/zanvikcore/zanvikencounter', encounter)).data as EncounterTransaction
  return { ask, save }
}

it.each([
  ['a comma before a closing bracket', '/user?v=custom:(uuid,person:(uuid,))', 400],
  ['a name that the record doesn’t have', '/user?v=custom:(uuid,nickname)', 400],
  ['the provider of an encounter', `/encounter?patient=${anEncounter().patientUuid}&v=custom:(uuid,provider)`, 400],
  ['the limits of a concept that has none', `/concept/${conceptUuid('Posture')}?v=custom:(uuid,hiNormal)`, 200],
])('is asked for %s', async (_, path, status) => {
  const { ask, save } = aClient()
  await save(anEncounter())
  expect((await ask(path)).status).toBe(status)
})

it.each([
  ['rates each number itself', {}, 'HIGH'],
  ['keeps the rating that was sent', { ratesNumbers: false }, 'LOW'],
])('%s, and takes one that comes without it for edited', async (_, habits, rating) => {
  const { save } = aClient(habits)
  const first = await save(
    anEncounter({
      observations: [anObservation('Pulse', 190, { concept: { uuid: conceptUuid('Pulse') }, interpretation: 'LOW' })],
    }),
  )
  const [pulse] = first.observations as [ObservationRecord]
  expect(pulse).toMatchObject({ interpretation: rating })
  const again = async (observation: ObservationRecord) =>
    (await save({ ...first, observations: [observation] })).observations
  expect(await again(pulse)).toMatchObject([{ uuid: pulse.uuid }])
  expect(await again({ ...pulse, interpretation: undefined })).toMatchObject([
    { uuid: expect.not.stringContaining(String(pulse.uuid)) },
  ])
})

it('takes a cancelled disposition for a new one if none stands, and knows its note by the concept', async () => {
  const { save } = aClient()
  const note = (value: string, uuid: string) => ({ concept: { uuid: conceptUuid('Disposition Note') }, value, uuid })
  const admitted = { code: 'ADMIT', additionalObs: [note('Ward 7', 'mine')] }
  const first = await save(anEncounter({ disposition: { ...admitted, voided: true } }))
  expect(first.disposition).toMatchObject({
    voided: false,
    additionalObs: [{ uuid: expect.not.stringMatching('mine') }],
  })
  const moved = await save({ ...first, disposition: { ...admitted, additionalObs: [note('Ward 8', 'other')] } })
  expect(moved.disposition?.additionalObs).toMatchObject([{ value: 'Ward 8' }])
  expect((await save({ ...moved, disposition: { ...admitted, voided: true } })).disposition).toBeNull()
})

it('copies a diagnosis whose comment is edited under another identifier', async () => {
  const { save } = aClient()
  const fever = { freeTextAnswer: 'Fever', order: 'PRIMARY', certainty: 'PRESUMED' }
  const first = await save(anEncounter({ zanvikDiagnoses: [fever] }))
  const [made] = first.zanvikDiagnoses ?? []
  const edited = async (change: object) =>
    (await save({ ...first, zanvikDiagnoses: [{ ...made, ...change }] })).zanvikDiagnoses?.map(each => each.existingObs)
  expect(await edited({ certainty: 'CONFIRMED' })).toEqual([made?.existingObs])
  expect(await edited({ comments: 'Since Monday' })).toEqual([expect.not.stringContaining(String(made?.existingObs))])
})
