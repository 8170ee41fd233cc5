import { cleanup, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, describe, expect, it } from 'vitest'
import { anAnswer, anObs, aPicture, aSection, saved } from '../../testForms'
import { showForm } from './testForm'

afterEach(cleanup)

const pulse = anObs(1, 'Numeric', {
  label: { value: 'Pulse', translationKey: 'PULSE' },
  units: '/min',
  lowNormal: 60,
  hiNormal: 100,
  hiAbsolute: 200,
  flags: { abnormal: true, notes: true, mandatory: true },
})

const answers = ['Mild', 'Severe'].map(anAnswer)

describe('an observation', () => {
  it('carries its translated name with units, and says in words what is wrong', async () => {
    showForm([pulse], { translations: { labels: { PULSE: 'Pouls' } } })
    const field = screen.getByLabelText<HTMLInputElement>('Pouls (/min)')
    const words = () => document.getElementById(field.getAttribute('aria-describedby') ?? '')?.textContent
    await userEvent.type(field, '50')
    expect([words(), field.getAttribute('aria-invalid')]).toEqual(['Lower than usual', null])
    await userEvent.type(field, '0')
    expect([words(), field.getAttribute('aria-invalid')]).toEqual(['Must be at most 200', 'true'])
    await userEvent.clear(field)
    expect(words()).toBe('Must be filled in')
  })

  it.each([
    [{ lowAbsolute: '40' }, '30', 'Must be at least 40'],
    [{ lowAbsolute: '40', hiAbsolute: '0' }, '30', 'Must be at least 40'],
    [{ lowAbsolute: '', hiAbsolute: '40' }, '50', 'Must be at most 40'],
    [{ lowAbsolute: '5', hiAbsolute: '40' }, '50', 'Must be between 5 and 40'],
    [{ lowNormal: '40', hiNormal: '0' }, '30', 'Lower than usual'],
    [{ lowNormal: '5', hiNormal: '40' }, '50', 'Higher than usual'],
  ])(
    'with the limits %o, which a form builder has left as they were typed, says of %s: %s',
    async (limits, typed, said) => {
      showForm([{ ...anObs(1, 'Numeric'), ...(limits as object) }])
      await userEvent.type(screen.getByLabelText('Control 1'), typed)
      expect(screen.getByText(said)).toBeTruthy()
      expect(screen.queryByText('(40 - 0)')).toBeNull()
    },
  )

  it('keeps errors and notes apart: a note without blanks around it, and a mark that lasts until the value changes', async () => {
    const { container, errors } = showForm([pulse])
    const abnormal = screen.getByRole<HTMLButtonElement>('button', { name: 'Abnormal' })
    expect(abnormal.disabled).toBe(true)
    await userEvent.type(screen.getByLabelText('Pulse (/min)'), '70')
    await userEvent.click(abnormal)
    await userEvent.click(screen.getByRole('button', { name: 'Notes' }))
    await userEvent.type(screen.getByRole('textbox', { name: 'Notes' }), ' after a walk ')
    expect(container.getValue().observations).toMatchObject([
      { value: '70', comment: 'after a walk', interpretation: 'ABNORMAL' },
    ])
    expect(screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Notes' }).value).toBe(' after a walk ')
    await userEvent.type(screen.getByLabelText('Pulse (/min)'), '0')
    expect([abnormal.getAttribute('aria-pressed'), errors()]).toEqual(['true', ['minMaxRange']])
    await userEvent.type(screen.getByLabelText('Pulse (/min)'), '{Backspace}')
    expect([abnormal.getAttribute('aria-pressed'), errors()]).toEqual(['false', undefined])
  })

  it('lets no save go by with a note that has no value; a saved one goes with its value', async () => {
    const control = anObs(1, 'Numeric', { flags: { notes: true } })
    const { errors } = showForm([control])
    await userEvent.click(screen.getByRole('button', { name: 'Notes' }))
    await userEvent.type(screen.getByRole('textbox', { name: 'Notes' }), 'refused')
    expect([errors(), screen.queryAllByText('A note is saved only with a value').length]).toEqual([['noteAlone'], 1])
    await userEvent.type(screen.getByLabelText('Control 1'), '0')
    expect([errors(), screen.queryAllByText('A note is saved only with a value').length]).toEqual([undefined, 0])
    cleanup()
    const later = showForm([control], { observations: [saved('1-0', 60, { comment: 'guessed' })] })
    await userEvent.clear(screen.getByLabelText('Control 1'))
    expect([later.errors(), later.container.getValue().observations]).toMatchObject([undefined, [{ voided: true }]])
  })

  it.each([
    ['a number', anObs(1, 'Numeric'), 60, '70'],
    [
      'a searched answer',
      anObs(1, 'Coded', { concept: { answers }, flags: { autoComplete: true } }),
      answers[0],
      'Severe',
    ],
  ])(
    'that is erased and entered anew, as %s, takes nothing along until it is left empty',
    async (_, control, before, next) => {
      const onValueChange = `form => {
      const value = form.getById(1).getValue()
      if (!value) form.getById(2).setValue(undefined)
      form.getById(3).setValue('for ' + value)
    }`
      const observations = [saved('1-0', before), saved('2-0', 'tied to it'), saved('3-0', 'worked out')]
      const { values } = showForm([{ ...control, events: { onValueChange } }, anObs(2), anObs(3)], { observations })
      const field = (number: number) =>
        screen.getByLabelText<HTMLInputElement>(`Control ${number}`, { selector: '.input' })
      const shown = () => [2, 3].map(number => field(number).value)
      await userEvent.clear(field(1))
      expect(values()['2-0']).toBeUndefined()
      await userEvent.type(field(1), `${next}{Enter}`)
      expect(shown()).toEqual(['tied to it', `for ${next}`])
      await userEvent.clear(field(1))
      await userEvent.tab()
      await userEvent.type(field(1), `${next}{Enter}`)
      expect(shown()).toEqual(['', `for ${next}`])
    },
  )

  it('offers notes on a picture only once there is one, without a button', () => {
    const flags = { notes: true }
    showForm([aPicture(1, flags), aPicture(2, flags)], {
      observations: [saved('2-0', '100/1.png', { comment: 'left arm' })],
    })
    expect(
      screen.getAllByRole('textbox', { name: 'Notes' }).map(field => (field as HTMLTextAreaElement).value),
    ).toEqual(['left arm'])
    expect(screen.queryByRole('button', { name: 'Notes' })).toBeNull()
  })

  it('may name its field as its type, and stays one of its concept', async () => {
    const pain = { datatype: 'Coded', answers }
    const { values, errors } = showForm([
      { ...anObs(1, 'Text', { flags: { mandatory: true } }), type: 'text' },
      { ...anObs(2, 'Coded', { concept: pain }), type: 'radio' },
      aSection(3, [{ ...anObs(4, 'Coded', { concept: pain }), type: 'dropDown' }]),
    ])
    await userEvent.click(screen.getByRole('button', { name: 'Severe' }))
    expect(errors()).toEqual(['mandatory'])
    await userEvent.type(screen.getByLabelText('Control 1'), 'x')
    await userEvent.selectOptions(screen.getByLabelText('Control 4'), 'Mild')
    expect([values(), errors()]).toEqual([{ '1-0': 'x', '2-0': answers[1], '4-0': answers[0] }, undefined])
  })

  it('of an unknown kind says so, and leaves the others alone', () => {
    showForm([anObs(1, 'Rule'), anObs(2)])
    expect(screen.getByText('The component with concept datatype Rule is not supported')).toBeTruthy()
    expect(screen.getByRole('textbox', { name: 'Control 2' })).toBeTruthy()
  })
})
