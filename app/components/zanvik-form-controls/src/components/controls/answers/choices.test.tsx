import { cleanup, fireEvent, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, describe, expect, it } from 'vitest'
import { anAnswer, anObs, saved } from '../../../testForms'
import { showForm } from '../testForm'

afterEach(cleanup)

const answers = ['Malaria', 'Measles', 'Typhoid'].map(anAnswer)
const [malaria, measles, typhoid] = answers
const coded = (id: number, flags = {}) => anObs(id, 'Coded', { flags, concept: { answers } })
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
const pressed = () => screen.getAllByRole('button', { pressed: true }).map(button => button.textContent)
const offered = () => screen.queryAllByRole('option').map(option => option.textContent)

describe('answers as buttons', () => {
  it('take one answer, or several in the order of their choice, and a press on a chosen one takes it back', async () => {
    const one = showForm([coded(1)])
    await press('Malaria')
    await userEvent.dblClick(screen.getByRole('button', { name: 'Typhoid' }))
    expect(one.values()).toEqual({ '1-0': typhoid })
    // What comes next is no third press.
    fireEvent.input(document.body)
    await press('Typhoid')
    expect(one.values()).toEqual({})
    cleanup()
    const several = showForm([coded(1, { multiSelect: true })])
    for (const name of ['Typhoid', 'Malaria', 'Measles', 'Malaria']) await press(name)
    expect(several.container.getValue().observations.map(({ value }) => value)).toEqual([typhoid, measles])
  })

  it('keep a stored answer that is no longer on offer until it is taken back', async () => {
    const cholera = { uuid: 'answer-cholera', name: 'Cholera' }
    const { values } = showForm([coded(1)], { observations: [saved('1-0', cholera)] })
    expect([pressed(), values()]).toEqual([['Cholera'], { '1-0': cholera }])
    await press('Measles')
    expect(values()).toEqual({ '1-0': measles })
    expect(screen.queryByText('Cholera')).toBeNull()
  })

  it('of a yes or no store its value, compared strictly; options win over answers', async () => {
    const options = [
      { name: 'Yes', value: true },
      { name: 'No', value: false },
    ]
    const { values } = showForm(
      [
        anObs(1, 'Boolean', { options, concept: { answers } }),
        anObs(2, 'Boolean', { options }),
        anObs(3, 'Boolean', { concept: { answers } }),
      ],
      {
        observations: [saved('2-0', 'false')],
      },
    )
    expect(screen.queryAllByRole('button', { pressed: true })).toEqual([])
    await userEvent.click(screen.getAllByRole('button', { name: 'No' })[0] as HTMLElement)
    expect(values()).toEqual({ '1-0': false, '2-0': 'false' })
  })
})

it('a coded control that was a yes or no offers the answers of its concept', async () => {
  const options = [
    { name: 'Yes', value: true },
    { name: 'No', value: false },
  ]
  const { values } = showForm([{ ...coded(1), options }])
  expect(screen.queryByRole('button', { name: 'Yes' })).toBeNull()
  await press('Measles')
  expect(values()).toEqual({ '1-0': measles })
})

describe('answers in lists', () => {
  it('are offered from two characters on, and no more after a choice', async () => {
    const { values } = showForm([coded(1, { autoComplete: true, dropDown: true })])
    const input = screen.getByRole('combobox')
    await userEvent.type(input, 'm')
    expect(offered()).toEqual([])
    expect(screen.getByText('Type to search')).toBeTruthy()
    await userEvent.type(input, 'ea')
    expect(offered()).toEqual(['Measles'])
    await userEvent.keyboard('{Enter}')
    expect(values()).toEqual({ '1-0': measles })
    await userEvent.click(input)
    expect(offered()).toEqual([])
    await userEvent.clear(input)
    expect(values()).toEqual({})
  })

  it('can be several, each with a button that removes it', async () => {
    const { container } = showForm([
      coded(1, { autoComplete: true, multiSelect: true }),
      coded(2, { dropDown: true, multiSelect: true }),
    ])
    const [searched, listed] = screen.getAllByRole('combobox') as [HTMLElement, HTMLElement]
    await userEvent.type(searched, 'mal{Enter}typ{Enter}')
    // By keyboard: two quick presses in one place are a double one.
    fireEvent.click(screen.getByRole('button', { name: 'Remove Malaria' }))
    await userEvent.click(listed)
    expect(offered()).toEqual(['Malaria', 'Measles', 'Typhoid'])
    await userEvent.click(screen.getByRole('option', { name: 'Measles' }))
    expect(container.getValue().observations.map(({ value }) => value)).toEqual([typhoid, measles])
    // A key that is held down to clear the text stops at the answers.
    await userEvent.type(searched, 'ma{Backspace>4/}')
    expect(container.getValue().observations).toHaveLength(2)
    for (const input of [searched, listed]) await userEvent.type(input, '{Backspace}')
    expect(container.getValue().observations).toEqual([])
  })

  it('are chosen by their whole name when the field is left, and no other text stays', async () => {
    const { values } = showForm([
      coded(1, { autoComplete: true }),
      coded(2, { autoComplete: true, multiSelect: true }),
      coded(3, { autoComplete: true, multiSelect: true }),
      coded(4),
    ])
    const [one, several, half] = screen.getAllByRole<HTMLInputElement>('combobox')
    await userEvent.type(one as HTMLElement, 'mal{Enter}')
    await userEvent.clear(one as HTMLElement)
    await userEvent.type(one as HTMLElement, 'measles ')
    await userEvent.type(several as HTMLElement, 'Typhoid')
    await userEvent.type(half as HTMLElement, 'Typh')
    await press('Malaria')
    expect([values(), half?.value]).toEqual([{ '1-0': measles, '2-0': typhoid, '4-0': malaria }, ''])
  })

  it('are all in a drop-down, with an empty line to take the choice back', async () => {
    const { values } = showForm([coded(1, { dropDown: true })])
    const list = screen.getByRole('combobox')
    await userEvent.selectOptions(list, 'Malaria')
    expect(values()).toEqual({ '1-0': malaria })
    await userEvent.selectOptions(list, '')
    expect(values()).toEqual({})
  })
})
