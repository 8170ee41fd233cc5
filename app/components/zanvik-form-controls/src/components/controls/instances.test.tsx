import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, describe, expect, it } from 'vitest'
import type { FormObservation } from '../../contracts'
import { componentStore } from '../../registry'
import { aGroup, anObs, saved } from '../../testForms'
import { showForm } from './testForm'

afterEach(cleanup)

const second = (role: string, name: string) => screen.getAllByRole(role, { name }).at(1) as HTMLElement
const type = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } })
const outline = (observations: readonly FormObservation[] = []): unknown[] =>
  observations.map(({ uuid, formFieldPath, value, voided, groupMembers }) => [
    `${uuid} ${formFieldPath?.split('.2/')[1]}`,
    groupMembers ? outline(groupMembers) : voided ? 'voided' : value,
  ])

describe('of two saved observations at one path', () => {
  const repeated = { flags: { addMore: true } }

  it('the one that is touched is changed or removed, and its script runs', () => {
    const events = { onValueChange: 'form => form.getById(2).setValue(form.get("Concept 1", 1).getValue())' }
    const observations = [saved('1-0', 'a', { uuid: 'first' }), saved('1-0', 'b', { uuid: 'second' })]
    const { container } = showForm([anObs(1, 'Text', { ...repeated, events }), anObs(2)], { observations })
    type(second('textbox', 'Control 1'), 'c')
    expect(outline(container.getValue().observations)).toEqual([
      ['first 1-0', 'a'],
      ['second 1-0', 'c'],
      ['undefined 2-0', 'c'],
    ])
    fireEvent.click(screen.getByRole('button', { name: 'Remove' }))
    expect(outline(container.getValue().observations).slice(0, 2)).toEqual([
      ['first 1-0', 'a'],
      ['second 1-0', 'voided'],
    ])
  })

  it('each group keeps its own members, and gets those that are added in it', () => {
    const group = (uuid: string) =>
      saved('1-0', undefined, { uuid, groupMembers: [saved('2-0', 'a', { uuid: `in-${uuid}` })] })
    const { container } = showForm([aGroup(1, [anObs(2, 'Text', repeated)])], {
      observations: [group('first'), group('second')],
    })
    type(second('textbox', 'Control 2'), 'b')
    fireEvent.click(second('button', 'Add'))
    type(screen.getAllByRole('textbox').at(-1) as HTMLElement, 'c')
    expect(outline(container.getValue().observations)).toEqual([
      ['first 1-0', [['in-first 2-0', 'a']]],
      [
        'second 1-0',
        [
          ['in-second 2-0', 'b'],
          ['undefined 2-1', 'c'],
        ],
      ],
    ])
  })
})

it('a datatype that the host has registered is checked like the others; one without a field is not', () => {
  componentStore.registerComponent('Signature', () => null)
  const mandatory = { flags: { mandatory: true } }
  const { errors } = showForm([anObs(1, 'Signature', mandatory), anObs(2, 'Rule', mandatory)], { validateForm: true })
  expect(errors()).toEqual(['mandatory'])
  componentStore.deRegisterComponent('Signature')
})
