/*
 * Runs form scripts from end to end: a test builds a small form, opens it in a Container and
 * compares the observations, flags and notices that come out. Scripts are plain text, given either
 * to the form, where they run as it opens, or to a control, where they run when its value changes.
 * The helper run chooses between the two, because a form opened with observations keeps its values
 * from its opening script. One script runtime is shared throughout and awaited first, so a script
 * that left something behind would show in a later run.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { Scripts } from '../../../../../common/page/scripts/scripts'
import { Container } from '../../components/Container'
import type { ControlDefinition, FormObservation } from '../../contracts'
import { aForm, aHost, anAnswer, anObs, aSection, saved } from '../../testForms'
import { HALF_DATE } from '../dateTime'

const scripts = new Scripts()
beforeAll(() => scripts.ready())

const onValueChange = (text: string) => ({ events: { onValueChange: text } })
const path = (at: string) => `Visit (Adult) 1.5+.2/${at}`

/**
 * Runs a script on a form and answers what its records hold, by their place: as a new form is opened, or after that, where
 * something is recorded.
 */
function run(script: string, controls: ControlDefinition[], observations: readonly FormObservation[] = []) {
  // This extra control carries the script when something is recorded. It has no concept, so its
  // own value makes no observation and does not turn up among the results.
  const later = { ...anObs(99, 'Text', onValueChange(script)), concept: undefined }
  const container = new Container(aHost(scripts), {
    metadata: observations.length ? aForm([...controls, later]) : aForm(controls, script),
    observations,
    patient: { uuid: 'patient-1' },
  })
  // The value itself is of no interest: entering it is what sets off the script, now that the form
  // is open and values may be written.
  if (observations.length) container.getState().form.onValueChanged(path('99-0'), { value: 'now' })
  // Reads the container anew at each call, so it can be used before and after a change. Keys are
  // what follows '.2/' in the path, such as '1-0'. Observations that share a path would fall
  // together here, with the last one winning.
  const values = () =>
    Object.fromEntries(
      container.getValue().observations.map(({ formFieldPath, value }) => [formFieldPath?.split('.2/')[1], value]),
    )
  return { container, values, ...container.getState().form }
}

const repeated = { flags: { addMore: true } }

describe('scripts of a form', () => {
  it('find controls by name and number, and the patient, each lookup with a handle of its own', () => {
    // Position 2 is the third instance, so 'c' and the patient's uuid make 'cpatient-1'. The
    // second lookup of Concept 1 still gives 'old', because lookups see the form as the run found
    // it, and only the handle that wrote reads the new value.
    const script = `function (form) {
      var first = form.get('Concept 1'), third = form.get('Concept 2', 2)
      first.setValue(third.getValue() + form.getPatient().uuid)
      form.getById(3).setValue(form.get('Concept 1').getValue())
    }`
    const { values } = run(
      script,
      [anObs(1), anObs(2, 'Text', repeated), anObs(3)],
      [saved('1-0', 'old'), saved('2-0', 'a'), saved('2-1', 'b'), saved('2-2', 'c')],
    )
    expect(values()).toEqual({ '1-0': 'cpatient-1', '2-0': 'a', '2-1': 'b', '2-2': 'c', '3-0': 'old' })
  })

  it('write to every instance of a control at one place, but over no note and into no removed instance', () => {
    const controls = [aSection(1, [anObs(2, 'Text', repeated)], { addMore: true })]
    const observations = [
      saved('1-0/2-0', 'a', { comment: 'own note' }),
      saved('1-0/2-1', 'b', { comment: 'goes along' }),
      saved('1-0/2-2', undefined, { voided: true, inactive: true }),
      saved('1-0/2-3', 'd'),
      saved('1-1/2-0', 'c'),
    ]
    // The handle points at 1-0/2-1, and the write reaches its live brothers below 1-0. Its note
    // goes to 2-3, which has none, while 2-0 keeps its own. The removed 2-2 stays empty, and
    // 1-1/2-0 stands in another instance of the section.
    const { values, container } = run('form => form.get("Concept 2", 1).setValue("x")', controls, observations)
    expect(values()).toEqual({ '1-0/2-0': 'x', '1-0/2-1': 'x', '1-0/2-2': undefined, '1-0/2-3': 'x', '1-1/2-0': 'c' })
    expect(container.getValue().observations.map(({ comment }) => comment)).toEqual([
      'own note',
      'goes along',
      undefined,
      'goes along',
      undefined,
    ])
  })

  it('read and write choices by their texts', () => {
    const [a, b] = [anAnswer('A'), { uuid: 'answer-B', name: 'B' }]
    const coded = { concept: { answers: [a, b] } }
    const options = [
      { name: 'Yes', value: true },
      { name: 'No', value: false },
    ]
    // The first line reads all three choices before the second writes any. A text that matches no
    // answer, such as 'unknown', selects nothing: it is left out of a multiple choice and empties
    // a single one.
    const script = `form => {
      form.getById(5).setValue([form.getById(1).getValue(), form.getById(2).getValue().join(), form.getById(3).getValue()].join(' '))
      form.getById(1).setValue('B'); form.getById(2).setValue(['B', 'unknown']); form.getById(3).setValue('No'); form.getById(4).setValue('unknown')
    }`
    const controls = [
      anObs(1, 'Coded', coded),
      anObs(2, 'Coded', { ...coded, flags: { multiSelect: true } }),
      anObs(3, 'Boolean', { options }),
      anObs(4, 'Coded', coded),
      anObs(5),
    ]
    // The first value has only a uuid, so its text 'A' has to come from the concept's answers. The
    // two answers of the multiple choice share the path 2-0 and need different uuids to be two
    // observations.
    const observations = [
      saved('1-0', { uuid: a.uuid }),
      saved('2-0', a),
      saved('2-0', b, { uuid: 'second' }),
      saved('3-0', true),
      saved('4-0', a),
    ]
    // Values are compared as a list because the multiple choice has two observations at one path.
    // Of these, one holds B and the other ends without a value, since A is no longer chosen.
    expect(
      run(script, controls, observations)
        .container.getValue()
        .observations.map(({ value }) => value),
    ).toEqual([b, b, undefined, false, undefined, 'A A,B Yes'])
  })

  it('are none while an author has left nothing but blanks', () => {
    // Compiling such a text would fail with a syntax error, as nothing would follow the comma that
    // is put before it.
    expect(run(' \n', [anObs(1)], [saved('1-0', 'old')]).values()).toEqual({ '1-0': 'old' })
  })

  it('make no observation of what has no concept', () => {
    // Without a concept a control is found by its own value, here the text of the label.
    const label = { ...anObs(1), type: 'label', value: 'Ask first', concept: undefined }
    expect(run('form => form.get("Ask first").setValue("x")', [label]).values()).toEqual({})
  })

  it('hide and disable everything inside a section', () => {
    const { container } = run(
      'form => form.get("Control 1").setHidden(true)',
      [aSection(1, [anObs(2, 'Text', { flags: { mandatory: true } })]), anObs(3)],
      [saved('3-0', 'x')],
    )
    expect(container.getState().data.children?.[0]?.children?.[0]?.hidden).toBe(true)
    // The mandatory control inside is empty, yet being hidden it must not count as an error, or
    // the form could not be completed.
    expect(container.getValue().errors).toBeUndefined()
  })

  it.each(['setHidden(true)', 'setEnabled(false)'])(
    'drop what is half typed with %s: nobody could complete it, nor save',
    change => {
      const script = `form => { for (const id of [2, 3, 4, 5]) form.getById(id).${change} }`
      const controls = [
        anObs(1, 'Text', onValueChange(script)),
        ...[anObs(2, 'Numeric'), anObs(3, 'Date'), anObs(4, 'Datetime'), anObs(5, 'Numeric')],
      ]
      const { container, onValueChanged, values } = run('', controls)
      // The first three are unfinished: a number that ends in a dash, part of a date, and a day
      // whose time is still to come. '7' is complete and has to outlast the same change.
      const half = { '2-0': '8-', '3-0': HALF_DATE, '4-0': '2026-03-05 ', '5-0': '7' }
      for (const [place, value] of Object.entries(half)) onValueChanged(path(place), { value })
      // Comes last, since this entry starts the script that hides or locks the other four.
      onValueChanged(path('1-0'), { value: 'x' })
      expect([container.getValue().errors, values()]).toEqual([undefined, { '1-0': 'x', '5-0': '7' }])
    },
  )

  it('run for what a new form begins with, and one after the other for what they change', () => {
    // Number() is needed on both sides: the opening script writes numbers, but a person's entry
    // arrives as text, and '5' would otherwise be joined on instead of added.
    const sum =
      'form => form.get("Concept 3").setValue(Number(form.get("Concept 1").getValue()) + Number(form.get("Concept 2").getValue()))'
    const controls = [
      anObs(1, 'Numeric', onValueChange(sum)),
      anObs(2, 'Numeric', onValueChange(sum)),
      anObs(3, 'Numeric', onValueChange('form => form.get("Concept 4").setValue("told")')),
      anObs(4),
    ]
    const begins = 'form => { form.getById(1).setValue(1); form.getById(2).setValue(2) }'
    // The opening script sets 1 and 2, their scripts make 3 of it, and that change in turn starts
    // the script of the third control, which writes 'told'.
    const { values, onValueChanged } = run(begins, controls)
    expect(values()).toMatchObject({ '3-0': 3, '4-0': 'told' })
    onValueChanged(path('2-0'), { value: '5' })
    expect(values()).toMatchObject({ '3-0': 6 })
  })

  it('of controls that are still to be filled in leave what the person enters first, unless they hide or lock it', () => {
    const script = (more = '') =>
      onValueChange(`form => { const b = form.getById(2); b.setValue(form.getById(1).getValue()); ${more} }`)
    const firstEntry = (more?: string) => {
      const controls = [anObs(1, 'Numeric', { ...script(more), flags: { mandatory: true } }), anObs(2, 'Numeric')]
      const { values, onValueChanged } = run('', controls)
      // Control 1 is mandatory and still empty, so its script has nothing to copy and would wipe
      // out the '1' entered here. The entry stays unless the script also hides or locks control 2.
      onValueChanged(path('2-0'), { value: '1' })
      return values()
    }
    expect(firstEntry()).toEqual({ '2-0': '1' })
    expect([firstEntry('b.setHidden(true)'), firstEntry('b.setEnabled(false)')]).toEqual([{}, {}])
  })

  it('change nothing of a recorded form as it is opened, but show and lock by what is recorded', () => {
    const doubled = onValueChange('form => { const b = form.getById(2); b.setValue(form.getById(1).getValue() * 2) }')
    const tooHigh = 'form.getById(2).getValue() > 20'
    const judged = onValueChange(
      `form => { const c = form.getById(3); c.setHidden(${tooHigh}); if (${tooHigh}) c.setValue(undefined) }`,
    )
    const begins =
      'form => { for (const id of [4, 5]) { form.getById(id).setValue(9); form.getById(id).setHidden(true) } }'
    const form = aForm(
      [anObs(1, 'Numeric', doubled), anObs(2, 'Numeric', judged), anObs(3), anObs(4), anObs(5, 'Numeric')],
      begins,
    )
    // The second was corrected by hand, and the fifth emptied. None of it has been sent yet.
    const entered = [saved('1-0', '15'), saved('2-0', '18'), saved('3-0', 'seen'), saved('4-0', 'kept')]
    // Without a uuid the entries look unsent, but the form must still be treated as a recorded
    // one.
    const observations = entered.map(({ uuid: _, ...observation }) => observation)
    const container = new Container(aHost(scripts), { metadata: form, observations })
    const values = () => container.getValue().observations.map(({ value }) => value)
    // Doubling 15 would make 30 of the corrected 18, and the opening script would put 9 into the
    // last two. Neither happens while the form opens.
    expect(values()).toEqual(['15', '18', 'seen', 'kept'])
    // Flags do follow the scripts: the third control is shown because 18 is not above 20, and the
    // last two are hidden by the opening script.
    expect(container.getState().data.children?.map(({ hidden }) => hidden)).toEqual([false, false, false, true, true])
    // From now on scripts write again: 16 doubles to 32, which is above 20, so the third control
    // is hidden and emptied and its 'seen' is gone.
    container.getState().form.onValueChanged(path('1-0'), { value: '16' })
    expect(values()).toEqual(['16', 32, 'kept'])
  })

  it('take the day that is recorded for today, and go on with the hour', () => {
    // Four ways for a script to ask for the present moment, a subclass of Date among them. All
    // must give the same day.
    const now = 'new Date(), new Date(Date.now()), new Date(Date()), new (class extends Date {})()'
    // The Swedish locale writes year, month and day first and then the time, so the first 16
    // characters end with the minutes.
    const script = `form => form.getById(1).setValue([${now}].map(date => date.toLocaleString('sv').slice(0, 16)).join())`
    const open = (day?: Date) =>
      new Container(aHost(scripts), { metadata: aForm([anObs(1)], script), observations: [], day }).getValue()
    const real = () => new Date().toLocaleString('sv').slice(0, 16)
    // The day is the given one and the time comes from the real clock, once for each of the four
    // ways.
    const valueOn = (day: string) => [1, 2, 3, 4].map(() => `${day} ${real().slice(11)}`).join()
    expect(open(new Date(2026, 1, 3, 23, 59)).observations).toMatchObject([{ value: valueOn('2026-02-03') }])
    expect(open().observations).toMatchObject([{ value: valueOn(real().slice(0, 10)) }])
    // A date made from a given number must not be moved to the recorded day, and Date must still
    // pass for the class of its instances.
    const kinds =
      'form => form.getById(1).setValue([new Date(0) instanceof Date, new Date(5).constructor === Date, +new Date(7)].join())'
    expect(run(kinds, [anObs(1)]).values()).toEqual({ '1-0': 'true,true,7' })
  })

  it('that never agree come to an end', () => {
    // Each control writes its own value plus one into the other: for other = 2 it reads 3 - 2 = 1.
    // Every run so gives cause for the next, and the values never settle.
    const raise = (other: number) =>
      onValueChange(`form => form.getById(${other}).setValue(Number(form.getById(${3 - other}).getValue()) + 1)`)
    const { values, onValueChanged } = run('', [anObs(1, 'Numeric', raise(2)), anObs(2, 'Numeric', raise(1))])
    onValueChanged(path('1-0'), { value: '1' })
    // How many rounds are run is left open. More than the typed 1 proves that the chain came back
    // to the first control at least once before it stopped.
    expect(values()['1-0']).toBeGreaterThan(1)
  })

  it('that fail take nothing back of what the person typed, and do not stop the others', () => {
    const reported = vi.fn()
    vi.stubGlobal('reportError', reported)
    // The write comes before the failing call, so 'lost' would be saved if a failed run kept the
    // part that it had done.
    const fails = 'form => { form.get("Concept 2").setValue("lost"); form.nothing() }'
    const { values, onValueChanged } = run('', [anObs(1, 'Text', onValueChange(fails)), anObs(2)])
    onValueChanged(path('1-0'), { value: 'typed' })
    expect(values()).toEqual({ '1-0': 'typed' })
    expect(reported).toHaveBeenCalledOnce()
    // The report has to lead an author to the place: it carries the error, the form with its
    // version, and the control whose script failed.
    expect(reported.mock.lastCall?.[0].message).toMatch(/not a function.*"Visit \(Adult\) 1.5\+" 2.*"Concept 1" \(1\)/)
    // A script that opens the form has no entry to protect, so its failure is thrown to whoever
    // opens the form instead of being reported.
    expect(() => run(fails, [anObs(1), anObs(2)])).toThrow(/not a function.*"Visit .*that opens it/)
  })

  it('leave nothing for the next patient: no forgotten variable, no handle, nothing of their own function', () => {
    // Notes what it finds before it leaves anything itself: two undeclared variables, a property
    // on the form, one on a shared prototype and a counter in its own closure. Both runs use the
    // same text and runtime, so a compiled function kept from the first would show 1 as the
    // counter.
    const script = `(() => {
      let runs = 0
      return form => {
        const left = [typeof bmi, typeof handle, typeof form.kept, typeof form.get('Concept 1').kept, runs]
        bmi = 31; handle = form.getById(1); runs++; form.kept = handle.constructor.prototype.kept = 1
        form.get('Concept 1').setValue(left.join())
      }
    })()`
    const fresh = { '1-0': 'undefined,undefined,undefined,undefined,0' }
    expect([run(script, [anObs(1)]).values(), run(script, [anObs(1)]).values()]).toEqual([fresh, fresh])
  })

  it('show what they have to say as a notice, and go on', () => {
    const says = onValueChange('form => { alert("Refer today"); form.getById(2).setValue("told"); window.alert(7) }')
    const { container, values, onValueChanged } = run('form => alert("Ask in private")', [
      anObs(1, 'Text', says),
      anObs(2),
    ])
    expect(container.getState().notification?.message).toBe('Ask in private')
    onValueChanged(path('1-0'), { value: 'x' })
    expect(values()).toEqual({ '1-0': 'x', '2-0': 'told' })
    // Texts of one run are joined by a line break, and the number 7 becomes text. The notice from
    // the opening has been replaced.
    expect(container.getState().notification).toEqual({ message: 'Refer today\n7', type: 'error' })
  })

  it('see the patient, the form as it was when they began, and as they have changed it', () => {
    // The form's own rootRecord is the tree at the start and still holds 'old', while the
    // wrapper's tree and the handle's currentRecord hold 'new'. Pointing a handle at null gives
    // one without a record, not an error.
    const script = `form => {
      const handle = form.get('Concept 1')
      handle.setValue('new')
      const [before] = form.rootRecord.children, [now] = form.wrapper.rootRecord.children
      const { value, control } = handle.currentRecord
      const missing = typeof form.wrapper.set(null).currentRecord
      form.getById(2).setValue([form.patient.uuid, before.value.value, now.value.value, value.value, control.id, missing].join())
    }`
    const { values } = run(script, [anObs(1), anObs(2)], [saved('1-0', 'old')])
    expect(values()).toEqual({ '1-0': 'new', '2-0': 'patient-1,old,new,new,1,undefined' })
  })

  // The middle column is source text that is evaluated inside the script, and the last is what is
  // saved. Texts such as 'NaN' and 'Infinity' are no numbers, and a day must exist in the
  // calendar: 29 February passes for 2028, 31 February does not. A wrong time costs only the time,
  // so the day remains.
  it.each([
    ['Numeric', '(0 / 0).toFixed(1)', undefined],
    ['Numeric', 'String(1 / 0)', undefined],
    ['Numeric', '"tall"', undefined],
    ['Numeric', 'new Date()', undefined],
    ['Numeric', '(24.2).toFixed(2)', '24.20'],
    ['Numeric', '0', 0],
    ['Date', 'new Date(2026, 11, 26, 0, 5)', '2026-12-26'],
    ['Date', 'new Date(NaN)', undefined],
    ['Date', '"NaN-NaN-NaN"', undefined],
    ['Date', '"2026-14-05"', undefined],
    ['Date', '"2026-02-31"', undefined],
    ['Date', '"2028-02-29"', '2028-02-29'],
    ['Datetime', '"2026-12-26 25:00"', '2026-12-26'],
    ['Datetime', 'new Date(2026, 11, 26, 0, 5)', '2026-12-26 00:05'],
    ['Text', 'new Date(2026, 11, 26, 0, 5)', '2026-12-26 00:05'],
    ['Text', '["Cough", "Fever"]', 'Cough, Fever'],
    ['Text', '({ name: "Cough" })', undefined],
  ])('save what the %s control shows of %s', (datatype, written, value) => {
    const { values } = run(`form => form.getById(1).setValue(${written})`, [anObs(1, datatype)], [saved('1-0', '7')])
    // The strict comparison tells an observation without a value from none at all: a refused value
    // empties the earlier 7, but its observation is still handed over.
    expect(values()).toStrictEqual({ '1-0': value })
  })

  it('read nothing from a number that is none', () => {
    // If the script were given the text '6,5', parseFloat would make 6 of it and record a wrong
    // number. It reads undefined instead, which gives NaN, and that is not written.
    const copies = onValueChange('form => form.getById(2).setValue(parseFloat(form.getById(1).getValue()))')
    const { values, onValueChanged } = run('', [anObs(1, 'Numeric', copies), anObs(2, 'Numeric')])
    onValueChanged(path('1-0'), { value: '6,5' })
    expect(values()).toEqual({ '1-0': '6,5' })
  })

  it('get a copy of the working tree, and point at or write one of its records', () => {
    // Changing the copy leaves the form alone, so pointing at the first record still reads 'a'.
    // After an update the handle reads the record that was written, even if that is another one
    // than it was looked up for. Hiding the section shows on the first record too, as flags reach
    // everything inside.
    const script = `form => {
      const handle = form.getById(4)
      handle.setValue('written')
      const [section, last] = handle.getRecords().children
      const [first, second] = section.children
      first.value.value = 'changed in the copy only'
      handle.update({ ...second, value: { value: last.value.value + ' ' + second.control.concept.name, comment: 'note' } })
      const read = handle.getValue() + ', ' + handle.set(first).getValue()
      handle.update({ ...form.getRecords().children[0], hidden: true })
      form.getById(4).setValue(read + ', ' + handle.set(first).getHidden() + ', ' + handle.set(null).getValue())
    }`
    const controls = [aSection(1, [anObs(2, 'Text', repeated)]), anObs(4)]
    const { values, container } = run(script, controls, [saved('2-0', 'a'), saved('2-1', 'b')])
    // The section is not repeated and adds nothing to the paths, hence 2-0 and not 1-0/2-0. Both
    // texts in it outlast its being hidden.
    expect(values()).toEqual({ '2-0': 'a', '2-1': 'written Concept 2', '4-0': 'written Concept 2, a, true, undefined' })
    expect(container.getValue().observations.map(({ comment }) => comment)).toEqual([undefined, 'note', undefined])
  })

  it('warn the author of a control that the form lacks', () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue()
    // Ids are compared as numbers, so the text "1" finds nothing although control 1 is there.
    // Writing through either handle does nothing and does not throw.
    run('form => { form.get("Pulse", 1).setValue(1); form.getById("1").setHidden(true) }', [anObs(1)])
    expect(warn.mock.calls).toEqual([
      ['[FormEventHandler] Control with name[Pulse] and position[1] is not exist'],
      ['[FormEventHandler] Control with id - 1 does not exist'],
    ])
  })
})
