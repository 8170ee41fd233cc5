// @vitest-environment node
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { Scripts } from '../../../../common/page/scripts/scripts'
import type { FormDefinition, FormObservation } from '../contracts'
import { aForm, aGroup, aHost, anAnswer, anObs, aPicture, aSection, aTable, saved } from '../testForms'
import { Container } from './Container'

const scripts = new Scripts()
beforeAll(() => scripts.ready())

const open = (metadata: FormDefinition, observations: readonly FormObservation[] = [], settings = {}) =>
  new Container(aHost(scripts), { metadata, observations, ...settings })

const path = (at: string) => `Visit (Adult) 1.5+.2/${at}`

/** Path, value and state of what a form hands back, members inside their group. */
const told = ({ observations }: { observations: readonly FormObservation[] }): unknown[] =>
  observations.map(({ formFieldPath = '', uuid, value, voided, inactive, groupMembers }) => [
    formFieldPath.replace('Visit (Adult) 1.5+.2/', ''),
    ...(groupMembers ? [told({ observations: groupMembers })] : [value]),
    [uuid ? 'saved' : 'new', voided && 'voided', inactive && 'removed'].filter(Boolean).join(' '),
  ])

const [YES, NO] = [anAnswer('Yes'), anAnswer('No')]

describe('a form', () => {
  it.each([
    ['Numeric', '72', '72'],
    ['Text', '2999-01-01 is his next visit', '2999-01-01 is his next visit'],
    ['Date', '2026-12-01', '2026-12-01'],
    ['Boolean', true, true],
    ['Coded', [YES], YES],
  ])('saves what a %s control takes, whatever its former concepts have left behind', (datatype, entered, value) => {
    const flags = { multiSelect: true, mandatory: true, ...(datatype !== 'Date' && { allowFutureDates: false }) }
    const options = [{ name: 'No', value: true }]
    const form = open(aForm([anObs(1, datatype, { flags, options, concept: { answers: [YES, NO] } })]))
    form.getState().form.onValueChanged(path('1-0'), { value: entered })
    expect(form.getValue()).toMatchObject({ observations: [{ value }] })
    expect(form.getValue().errors).toBeUndefined()
  })

  it('hands back what was saved, and nothing else, however often it is opened', () => {
    const form = aForm([
      anObs(3, 'Numeric'),
      anObs(30, 'Boolean'),
      anObs(4, 'Coded', { flags: { multiSelect: true, addMore: true } }),
      aSection(5, [anObs(6), aTable(7, [anObs(8, 'Date')])]),
      aSection(9, [anObs(10, 'Text', { flags: { addMore: true } }), aGroup(11, [anObs(12)])], { addMore: true }),
      aGroup(13, [anObs(14), aGroup(15, [anObs(16)])], { addMore: true }),
      aPicture(17),
      anObs(18, 'Text'),
      aGroup(19, [aSection(20, [anObs(21)])], { addMore: true, abnormal: true }),
    ])
    const observations = [
      saved('3-0', 0),
      saved('30-0', false),
      saved('4-0', YES),
      saved('4-0', NO, { uuid: 'saved-second-choice' }),
      saved('4-10', NO),
      saved('6-0', ' trimmed '),
      saved('8-0', '2026-12-01'),
      saved('9-0/10-0', 'first'),
      saved('9-12/10-0', 'a'),
      saved('9-12/10-3', 'b'),
      saved('9-12/11-0', undefined, { groupMembers: [saved('9-12/11-0/12-0', 'deep')] }),
      saved('13-0', undefined, {
        groupMembers: [saved('14-0', 'old path'), saved('15-0', undefined, { groupMembers: [saved('16-0', 'older')] })],
      }),
      saved('17-0', '100/1-x.png'),
      saved('19-0', undefined, { groupMembers: [saved('19-0/20-0/21-0', 'in a section')] }),
    ]
    const first = open(form, observations).getValue()
    expect(told(first)).toEqual([
      ['3-0', 0, 'saved'],
      ['30-0', false, 'saved'],
      ['4-0', YES, 'saved'],
      ['4-0', NO, 'saved'],
      ['4-10', NO, 'saved'],
      ['6-0', 'trimmed', 'saved'],
      ['8-0', '2026-12-01', 'saved'],
      ['9-0/10-0', 'first', 'saved'],
      ['9-12/10-0', 'a', 'saved'],
      ['9-12/10-3', 'b', 'saved'],
      ['9-12/11-0', [['9-12/11-0/12-0', 'deep', 'saved']], 'saved'],
      [
        '13-0',
        [
          ['13-0/14-0', 'old path', 'saved'],
          ['13-0/15-0', [['13-0/15-0/16-0', 'older', 'saved']], 'saved'],
        ],
        'saved',
      ],
      ['17-0', '100/1-x.png', 'saved'],
      ['19-0', [['19-0/20-0/21-0', 'in a section', 'saved']], 'saved'],
    ])
    expect(first.observations.map(({ uuid }) => uuid)).toEqual(observations.map(({ uuid }) => uuid))
    expect(open(form, first.observations).getValue()).toEqual(first)
  })

  it('voids what was removed, forgets what was never saved, and gives no number twice', () => {
    const form = aForm([
      anObs(1, 'Text', { flags: { addMore: true } }),
      aSection(2, [anObs(3), aPicture(4)], { addMore: true }),
    ])
    const observations = [
      saved('1-0', 'a'),
      saved('1-1', 'b'),
      saved('2-0/3-0', 'c'),
      saved('2-1/3-0', 'd'),
      saved('2-1/4-0', 'x.png'),
    ]
    const container = open(form, observations)
    const { onControlAdd, onControlRemove, onValueChanged } = container.getState().form
    onControlAdd(path('1-1'))
    onControlRemove(path('1-2'))
    onControlRemove(path('1-1'))
    onControlAdd(path('1-0'))
    onValueChanged(path('1-3'), { value: 'new' })
    onControlRemove(path('2-1'))

    const closed = container.getValue()
    expect(told(closed).sort()).toEqual([
      ['1-0', 'a', 'saved'],
      ['1-1', undefined, 'saved voided removed'],
      ['1-3', 'new', 'new'],
      ['2-0/3-0', 'c', 'saved'],
      ['2-1/3-0', undefined, 'saved voided removed'],
      ['2-1/4-0', undefined, 'saved voided removed'],
    ])
    const reopened = open(form, closed.observations)
    reopened.getState().form.onControlAdd(path('2-0'))
    reopened.getState().form.onValueChanged(path('2-2/3-0'), { value: 'e' })
    expect(told(reopened.getValue()).sort()).toEqual([...told(closed).sort(), ['2-2/3-0', 'e', 'new']])
  })

  it('offers a control again of which nothing but removed instances came back', () => {
    const container = open(aForm([anObs(1, 'Text', { flags: { addMore: true } })]), [
      saved('1-1', undefined, { voided: true, inactive: true }),
    ])
    container.getState().form.onValueChanged(path('1-0'), { value: 'new' })
    expect(told(container.getValue())).toEqual([
      ['1-0', 'new', 'new'],
      ['1-1', undefined, 'saved voided removed'],
    ])
  })

  it('voids a removed group with its saved members, and the saved choices of a removed list only', () => {
    const form = aForm([
      aGroup(1, [anObs(2), anObs(3)], { addMore: true }),
      anObs(4, 'Coded', { flags: { multiSelect: true, addMore: true } }),
    ])
    const aSavedGroup = (at: string) => saved(at, undefined, { groupMembers: [saved(`${at}/2-0`, 'x')] })
    const container = open(form, [aSavedGroup('1-0'), aSavedGroup('1-1'), saved('4-0', YES), saved('4-1', YES)])
    const { onControlRemove, onValueChanged } = container.getState().form
    onValueChanged(path('1-1/3-0'), { value: 'never saved' })
    onValueChanged(path('4-1'), { value: [YES, NO] })
    onControlRemove(path('1-1'))
    onControlRemove(path('4-1'))
    const closed = container.getValue()
    expect(told(closed)).toEqual([
      ['1-0', [['1-0/2-0', 'x', 'saved']], 'saved'],
      ['1-1', [['1-1/2-0', undefined, 'saved voided']], 'saved voided removed'],
      ['4-0', YES, 'saved'],
      ['4-1', undefined, 'saved voided removed'],
    ])
    vi.spyOn(console, 'warn').mockReturnValue()
    expect(
      open(
        { ...form, events: { onFormInit: 'form => form.get("Concept 3", 1).setValue("revived")' } },
        closed.observations,
      ).getValue(),
    ).toEqual(closed)
  })

  it('leaves a group what no control shows of it, however often it is opened, until the group is removed', () => {
    const form = aForm([aGroup(1, [anObs(2)], { addMore: true })])
    const groups = ['1-0', '1-1'].map(at =>
      saved(at, undefined, { groupMembers: [saved(`${at}/2-0`, 'x'), saved(`${at}/9-0`, 'of an earlier form')] }),
    )
    const reopened = open(form, open(form, groups).getValue().observations)
    const { onControlRemove, onValueChanged } = reopened.getState().form
    onValueChanged(path('1-0/2-0'), { value: undefined })
    onControlRemove(path('1-1'))
    const voided = (at: string) => [at, undefined, 'saved voided']
    expect(told(reopened.getValue())).toEqual([
      ['1-0', [voided('1-0/2-0'), ['1-0/9-0', 'of an earlier form', 'saved']], 'saved'],
      ['1-1', [voided('1-1/2-0'), ['1-1/9-0', 'of an earlier form', 'saved voided']], 'saved voided removed'],
    ])
  })

  it('names a saved note that was cleared, also when it is opened again', () => {
    const form = aForm([anObs(1, 'Text'), anObs(2, 'Coded', { flags: { multiSelect: true } }), anObs(3, 'Text')])
    const note = { comment: 'guessed' }
    const container = open(form, [saved('1-0', 'a', note), saved('2-0', YES, note), saved('3-0', 'never noted')])
    for (const at of ['1-0', '2-0']) container.getState().form.onValueChanged(path(at), { comment: undefined })
    const notes = (each: Container) => each.getValue().observations.map(({ comment }) => comment)
    expect([notes(container), notes(open(form, container.getValue().observations))]).toEqual([
      [null, null, undefined],
      [null, null, undefined],
    ])
  })

  it('shares nothing with what it hands back, and keeps a stored interpretation', () => {
    const container = open(aForm([anObs(1, 'Coded')]), [saved('1-0', anAnswer('Yes'), { interpretation: 'ABNORMAL' })])
    Object.assign(container.getValue().observations[0]?.value ?? {}, { uuid: 'changed by the host' })
    expect(container.getValue().observations).toMatchObject([{ value: YES, interpretation: 'ABNORMAL' }])
  })

  it('copies a section with one empty instance of each control, numbered as the last, with its flags', () => {
    const form = aForm([
      aSection(
        1,
        [anObs(2, 'Text', { flags: { addMore: true } }), anObs(3, 'Text', { events: { onValueChange: HIDE_2 } })],
        { addMore: true },
      ),
    ])
    const container = open(form, [saved('1-0/2-0', 'a'), saved('1-0/2-1', 'b'), saved('1-0/3-0', 'c')])
    container.getState().form.onControlAdd(path('1-0'))
    const copied = container.getState().data.children?.at(-1)?.children
    expect(copied?.map(({ formFieldPath, value, hidden }) => [formFieldPath, value, hidden])).toEqual([
      [path('1-1/2-1'), {}, true],
      [path('1-1/3-0'), {}, false],
    ])
  })

  it('tells of an added instance in the words of the host', () => {
    const translations = { labels: { FORM_ADDED: 'Encore {name}', EYES: 'Yeux' } }
    const eyes = { ...aSection(1, [], { addMore: true }), label: { value: 'Eyes', translationKey: 'EYES' } }
    const form = open(aForm([eyes]), [], { translations })
    form.getState().form.onControlAdd(path('1-0'))
    expect(form.getState().notification?.message).toBe('Encore Yeux')
  })

  it('keeps one observation for each choice, and voids those given up', () => {
    const form = aForm([anObs(1, 'Coded', { flags: { multiSelect: true } }), aGroup(2, [anObs(3)])])
    const container = open(form, [
      saved('1-0', YES),
      saved('1-0', NO, { uuid: 'no' }),
      saved('2-0', undefined, { groupMembers: [saved('3-0', 'x')] }),
    ])
    const { onValueChanged } = container.getState().form
    onValueChanged(path('1-0'), { value: [NO, anAnswer('Maybe')] })
    onValueChanged(path('3-0'), { value: '  ' })
    expect(told(container.getValue())).toEqual([
      ['1-0', NO, 'saved'],
      ['1-0', anAnswer('Maybe'), 'new'],
      ['1-0', undefined, 'saved voided'],
      ['2-0', [['3-0', undefined, 'saved voided']], 'saved voided'],
    ])
    onValueChanged(path('1-0'), { value: [] })
    expect(told(container.getValue()).slice(0, 2)).toEqual([
      ['1-0', undefined, 'saved voided'],
      ['1-0', undefined, 'saved voided'],
    ])
  })

  it('keeps a deleted picture until it is saved, and always offers room for one more', () => {
    const form = aForm([aPicture(1, { addMore: true, mandatory: true })])
    const container = open(form, [saved('1-0', 'a.png'), saved('1-1', 'b.png')])
    const places = () => container.getState().data.children?.map(({ formFieldPath }) => formFieldPath)
    expect(places()).toEqual([path('1-0'), path('1-1'), path('1-2')])
    const { onValueChanged } = container.getState().form
    onValueChanged(path('1-2'), { value: 'c.png' })
    onValueChanged(path('1-2'), { value: 'c.pngvoided' })
    onValueChanged(path('1-0'), { value: 'a.pngvoided' })
    expect(places()).toHaveLength(4)
    expect(told(container.getValue())).toEqual([
      ['1-0', 'a.pngvoided', 'saved voided'],
      ['1-1', 'b.png', 'saved'],
    ])
    expect(container.getValue().errors).toEqual([[{ type: 'error', message: 'mandatory' }]])
  })
})

const HIDE_2 = 'function (form) { form.get("Concept 2").setHidden(true) }'

describe('what stops a save', () => {
  const mandatory = { flags: { mandatory: true } }
  const missing = [{ type: 'error', message: 'mandatory' }]

  it.each([
    ['an untouched form', {}, [], undefined],
    ['an untouched form that is checked as a whole', { validateForm: true }, [], [missing]],
    ['a form with a live observation', {}, [saved('2-0', 'x')], [missing]],
    ['a form with nothing but voided ones', {}, [saved('2-0', undefined)], undefined],
  ])('%s', (_, settings, observations, errors) => {
    expect(open(aForm([anObs(1, 'Text', mandatory), anObs(2)]), observations, settings).getValue().errors).toEqual(
      errors,
    )
  })

  it('a note or a mark of abnormality leaves the findings as they are', () => {
    const container = open(aForm([anObs(1, 'Numeric', { hiNormal: 100, hiAbsolute: 200, flags: { abnormal: true } })]))
    const { onValueChanged } = container.getState().form
    onValueChanged(path('1-0'), { value: '500' })
    onValueChanged(path('1-0'), { comment: 'measured twice' })
    const { observations, errors } = container.getValue()
    expect(observations[0]).toMatchObject({ value: '500', comment: 'measured twice', interpretation: 'ABNORMAL' })
    expect(errors).toEqual([[{ type: 'error', message: 'minMaxRange' }]])
    onValueChanged(path('1-0'), { interpretation: null })
    expect(container.getValue()).toMatchObject({ errors, observations: [{ value: '500', interpretation: null }] })
  })

  it('a note without a value, also in an added instance that repeats the note of a saved one', () => {
    const form = aForm([anObs(1, 'Text', { flags: { addMore: true } })])
    const container = open(form, [saved('1-0', 'a', { comment: 'as told' })])
    const { onControlAdd, onValueChanged } = container.getState().form
    onControlAdd(path('1-0'))
    onValueChanged(path('1-1'), { comment: 'as told' })
    expect(container.getValue().errors).toEqual([[{ type: 'error', message: 'noteAlone' }]])
  })

  it('nothing that the person cannot fill in, but every other finding of a hidden control', () => {
    const hide = 'form => { form.getById(1).setHidden(true); form.getById(2).setHidden(true) }'
    const form = aForm(
      [
        anObs(1, 'Text', mandatory),
        anObs(2, 'Numeric', { hiAbsolute: 5 }),
        aPicture(3, { mandatory: true }),
        anObs(4, 'Rule', mandatory),
        anObs(5, 'Complex', mandatory),
      ],
      hide,
    )
    expect(open(form, [saved('2-0', 6)]).getValue().errors).toEqual([[{ type: 'error', message: 'minMaxRange' }]])
  })
})
