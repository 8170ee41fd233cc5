import { expect, it } from 'vitest'
import type { Consultation } from '../../../common/domain/consultation/consultation'
import { ObservationValueMapper } from '../../../common/domain/observationValueMapper'
import { findingsOf } from './findings'

it('has what a data-defined form holds as the server would answer it', () => {
  const answer = { uuid: 'o', name: { display: 'Oral' } }
  const entries = [
    [{ datatype: 'Numeric' }, '2.125', 2.125],
    [{ datatype: 'Numeric' }, 0, 0],
    [{ dataType: 'Numeric' }, '080', 80],
    [{ datatype: 'Text' }, '007', '007'],
    [{ datatype: 'Date' }, '2024-02-29', '29-Feb-2024'],
    [{ datatype: 'Coded' }, answer, 'Oral'],
  ] as const
  const groupMembers = entries.map(([concept, value]) => ({ concept, value }))
  const component = { getValue: () => ({ observations: [{ concept: { datatype: 'N/A' }, groupMembers }] }) }
  const [group] = findingsOf({ observations: [], observationForms: [{ component }] } as unknown as Consultation)
  expect(group?.groupMembers?.map(each => ObservationValueMapper.map({ ...each }))).toEqual(
    entries.map(each => each[2]),
  )
})
