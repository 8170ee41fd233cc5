// @vitest-environment node
import { expect, it, vi } from 'vitest'
import { VisitControl } from './visitControl'

const types = [
  { name: 'OPD', uuid: 'o' },
  { name: 'IPD', uuid: 'i' },
]

it.each([
  ['the usual type', 'IPD', undefined, 'i'],
  ['the chosen type', 'IPD', types[0], 'o'],
  ['a chosen type where none is usual', null, types[1], 'i'],
  ['no type, which fails', 'Field', undefined, undefined],
])('starts a visit of %s', async (_, usual, chosen, visitType) => {
  const createVisit = vi.fn(async () => ({ data: {} }))
  const translate = (key: string, values?: object) => `${key} ${JSON.stringify(values)}`
  const control = new VisitControl(types, usual, { translate }, { createVisit })
  control.onStartVisit = vi.fn(() => expect(control.selectedVisitType).toBeUndefined())
  if (chosen) {
    expect(control.startButtonText(chosen)).toBe(`REGISTRATION_START_VISIT {"visitType":"${chosen.name}"}`)
    control.startVisit(chosen)
  }
  await control.createVisitOnly('patient', 'hospital').catch(failure => expect(failure.message).toContain(usual))
  expect(vi.mocked(control.onStartVisit).mock.calls).toHaveLength(chosen ? 1 : 0)
  expect(createVisit.mock.calls).toEqual(visitType ? [[{ patient: 'patient', visitType, location: 'hospital' }]] : [])
})
