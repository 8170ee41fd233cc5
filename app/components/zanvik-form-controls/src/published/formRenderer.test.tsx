/*
 * Tests forms that are drawn into an element of the page, together with components and mappers
 * that a host registers. The services and globals are published once for all tests, and the form
 * in the element is taken down after each. A test draws a form, enters something through the form,
 * a drawn field or the properties that a registered component was given, and then reads the
 * outcome, mostly with getValue.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { Component, type ComponentType, type ReactNode } from 'react'
import { afterEach, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import { Scripts } from '../../../../common/page/scripts/scripts'
import type { Answer, ControlDefinition, FormObservation } from '../contracts'
import { componentStore, valueMapperStore } from '../registry'
import { aForm, aHost, anAnswer, anObs, aPicture, aSection, saved } from '../testForms'
import { type FormControls, publishFormControls } from './formControls'
import { renderWithControls, unMountForm } from './formRenderer'
import { publishPageFunctions } from './pageFunctions'
import type { ChildProps, DatatypeProps, DisplayProps, ShownOption } from './properties'

const scripts = new Scripts()
// This runs once, so what a test registers stays for the following ones unless the test puts the
// old component back.
beforeAll(async () => {
  await scripts.ready()
  publishPageFunctions(aHost(scripts))
  publishFormControls()
})

// A test may have taken its form down already; unMountForm then merely answers false.
afterEach(() => act(() => void unMountForm(document.getElementById('vitals'))))

it('shows one form in an element, which stays as it is filled in and answers after it has gone', () => {
  document.body.innerHTML = '<div id="vitals"></div>'
  const element = document.getElementById('vitals')
  const form = aForm([anObs(1)])
  // Calling this again for the same element is the case under test: it must not start a new form.
  const show = (value: string, nodeId = 'vitals') =>
    renderWithControls(form, [saved('1-0', value)], nodeId, false, 'patient-1')

  const container = show('as saved')
  expect(element?.querySelector('textarea')?.value).toBe('as saved')
  // The end of the path, 1-0, names the first instance of control 1.
  container.getState().form.onValueChanged('Visit (Adult) 1.5+.2/1-0', { value: 'typed' })
  // The container kept for the element is found again, so the observation with another value is
  // ignored.
  expect(show('another')).toBe(container)
  // The first call forgets the element, so the second finds no form, and a call without an element
  // has nothing to look up.
  expect([unMountForm(element), unMountForm(element), unMountForm()]).toEqual([true, false, false])
  // The container holds its state apart from the drawing and still answers.
  expect(container.getValue().observations[0]?.value).toBe('typed')
  // With the element forgotten, the same call has to build a new container.
  expect(show('as saved')).not.toBe(container)
  expect(() => show('', 'nowhere')).toThrow('nowhere')
})

it('takes a changed definition: new captions, places, checks and scripts around what was entered', () => {
  document.body.innerHTML = '<div id="vitals"></div>'
  const show = (controls: ControlDefinition[]) => renderWithControls(aForm(controls), [], 'vitals', false)
  // Several answers can be chosen, so the value entered for control 4 below is a list.
  const coded = { concept: { answers: [anAnswer('Yes')] }, flags: { multiSelect: true } }
  const form = show([anObs(1), aSection(2, [anObs(3, 'Numeric')]), anObs(4, 'Coded', coded)])
  const enter = (at: string, value: unknown) =>
    act(() => form.getState().form.onValueChanged(`Visit (Adult) 1.5+.2/${at}`, { value }))
  enter('1-0', 'typed')
  enter('3-0', '7')
  enter('4-0', [anAnswer('Yes')])
  const before = form.getValue().observations
  const events = { onValueChange: 'form => form.getById(1).setValue("by the new script")' }
  // The limit of 5 lies below the 7 entered before, so the new definition alone has to raise a
  // finding.
  const pulse = anObs(3, 'Numeric', { label: { value: 'Pulse' }, hiAbsolute: 5, events })
  // The controls change their order, 3 gets a caption, a limit and a script, 4 turns from Coded
  // into Text, and 5 is new.
  act(() => void show([aSection(2, [pulse]), anObs(4, 'Text'), { ...anObs(1), label: { value: 'Remarks' } }, anObs(5)]))
  // A button has an empty value, so its caption is read instead.
  const fields = [...document.querySelectorAll('input, textarea, [aria-pressed]')].map(
    field => (field as HTMLInputElement).value || field.textContent,
  )
  // The fields stand in their old order, control 4 still shows its answer, and the new control 5
  // adds no field.
  expect(fields).toEqual(['typed', '7', 'Yes'])
  expect(screen.getByLabelText('Remarks')).toBeTruthy()
  // What is saved is the same as before, but 7 is now checked against the limit of 5.
  expect(form.getValue()).toEqual({ observations: before, errors: [[{ type: 'error', message: 'minMaxRange' }]] })
  // The 4 is within the limit, and entering it runs the script that came with the new definition,
  // which writes to control 1.
  fireEvent.change(screen.getByLabelText('Pulse'), { target: { value: '4' } })
  expect(form.getValue().observations[0]).toMatchObject({ value: 'by the new script' })
})

it('takes a definition that its page has changed in place, but records nothing under another concept', () => {
  document.body.innerHTML = '<div id="vitals"></div>'
  const definition = aForm([anObs(1)])
  const form = renderWithControls(definition, [saved('1-0', 'typed')], 'vitals')
  // The page alters its own object. The form works on the copy taken when it was first shown, so
  // nothing changes until the page shows the form again.
  Object.assign(definition.controls[0] as object, {
    label: { value: 'Remarks' },
    concept: { name: 'Another', uuid: 'another', datatype: 'Text' },
  })
  // Each call copies the definition anew, so setProperties sees a different object even though the
  // page hands over the same one.
  act(() => void renderWithControls(definition, [], 'vitals'))
  expect(screen.getByLabelText('Remarks')).toHaveProperty('value', 'typed')
  // The entered text answered the first concept and must not be saved as an answer to another.
  expect(form.getState().data.children?.[0]?.control?.concept).toMatchObject({ uuid: 'concept-1' })
})

/**
 * Counts the drawings, to prove that telling and drawing do not chase each other.
 */
const drawn = vi.fn()
/** Never content, and says so whenever it is drawn. */
class Strict extends Component<DatatypeProps> {
  /**
   * Tells the same value with a newly built list of errors after mounting and after each update.
   * The form has to compare by content, or each telling would cause a drawing and each drawing a
   * telling.
   */
  tell = () => this.props.onChange?.(this.props.value, [{ type: 'error', message: 'never right' }])
  override componentDidMount = this.tell
  override componentDidUpdate = this.tell
  override render() {
    drawn()
    return null
  }
}

describe('a component that the host registers', () => {
  const show = (controls: ControlDefinition[], observations: readonly FormObservation[] = [], validateForm = false) => {
    document.body.innerHTML = '<div id="vitals"></div>'
    return renderWithControls(
      aForm(controls),
      observations,
      'vitals',
      false,
      { uuid: 'patient-1' },
      validateForm,
      'en',
      {},
    )
  }
  /** Registers a component for one test, and answers the library's own of that key. */
  function replace<Props>(key: string, component: (props: Props) => ReactNode): ComponentType<Props> {
    // Asked before registering, or the answer would be the replacement itself.
    const own = componentStore.getRegisteredComponent(key) as ComponentType<Props>
    componentStore.registerComponent(key, component)
    // A key that had no component before has nothing to put back and keeps the new one.
    if (own) onTestFinished(() => componentStore.registerComponent(key, own))
    return own
  }
  /** Registers a component that only notes what it is given, before or after the first form. */
  function register<Props>(key: string) {
    const given: Props[] = []
    replace(key, (props: Props) => {
      given.push(props)
      return null
    })
    // Looks up the last entry at each call, so props() gives what the latest drawing handed over,
    // including its callbacks.
    return () => given.at(-1) as Props
  }
  const firstValue = (form: ReturnType<typeof show>) => form.getValue().observations[0]?.value

  it('for a datatype gets the parts of its definition, and what it finds stops a save', () => {
    // The second is left from a concept with answers.
    const props = register<DatatypeProps>('RATING')
    const flags = { mandatory: true, multiSelect: true, stars: 5 }
    // The component was registered as RATING and the datatype is written Rating, so upper and
    // lower case must not matter.
    const form = show(
      [anObs(1, 'Rating', { flags, hiNormal: 4, concept: { conceptClass: 'Misc' } })],
      [saved('1-0', 3)],
      true,
    )
    // The flags arrive whole as properties, while validations names just the check that is
    // switched on.
    expect(props()).toMatchObject({
      ...{ value: 3, enabled: true, hidden: false, validate: true, validateForm: true, hiNormal: 4 },
      ...{ properties: flags, validations: ['mandatory'], conceptClass: 'Misc', patientUuid: 'patient-1' },
      formFieldPath: 'Visit (Adult) 1.5+.2/1-0',
    })
    const tooMany = { type: 'error', message: 'Five at most' } as const
    // The component reports a value and its own finding in one call.
    act(() => props().onChange?.(9, [tooMany]))
    // The finding has to reach both the caller that wants to save and the person who looks at the
    // page.
    expect([form.getValue().errors, document.body.textContent]).toEqual([
      [[tooMany]],
      expect.stringContaining('Five at most'),
    ])
    // An empty list says that nothing is wrong, which clears the earlier finding.
    act(() => props().onChange?.(5, []))
    expect([form.getValue().errors, firstValue(form)]).toEqual([undefined, 5])
    // Without a list the component makes no statement, and the library's check for a mandatory
    // value speaks.
    act(() => props().onChange?.(undefined))
    expect(form.getValue().errors).toEqual([[{ type: 'error', message: 'mandatory' }]])
  })

  it('may tell again what it was given: no script runs for it, and no note is lost', () => {
    const props = register<DatatypeProps>('Rating')
    // Each run adds one plus sign to control 2, so its text counts the runs.
    const events = { onValueChange: 'form => form.getById(2).setValue((form.getById(2).getValue() ?? "") + "+")' }
    const form = show([anObs(1, 'Rating', { events }), anObs(2)], [saved('1-0', 3, { comment: 'as told' })])
    // The 3 is what was given, the text '3' has to count as the same value, and 4 is the first
    // real change.
    for (const value of [3, '3', 4]) act(() => props().onChange?.(value, [], true))
    // One plus sign stands for one run in three tellings. The comment survives because the change
    // did not mention it.
    expect(form.getValue().observations).toMatchObject([{ value: 4, comment: 'as told' }, { value: '+' }])
  })

  it('may have its values read and written by scripts through a mapper that builds on the library’s', () => {
    // Taken from the global object, as a script of the page would get it.
    const { CodedValueMapper }: FormControls = Reflect.get(globalThis, 'FormControls')
    class InCapitals extends CodedValueMapper {
      override getValue(control: ControlDefinition, value: unknown) {
        // The inherited method gives the text of the answer; the capitals prove that the script
        // read it through this mapper.
        return String(super.getValue(control, value)).toUpperCase()
      }
    }
    const props = register<DatatypeProps>('Finding')
    valueMapperStore.registerValueMapper('Finding', new InCapitals())
    const events = { onValueChange: 'form => form.getById(2).setValue(form.getById(1).getValue())' }
    const form = show([anObs(1, 'Finding', { events }), anObs(2)])
    // The change runs the script of control 1, which reads its value through the mapper and writes
    // the result to control 2.
    act(() => props().onChange?.(anAnswer('Malaria')))
    expect(form.getValue().observations[1]).toMatchObject({ value: 'MALARIA' })
  })

  it('for pictures has room for one more after the last, whether it asks for that or not', () => {
    const props = register<DatatypeProps>('ImageUrlHandler')
    const form = show([aPicture(1, { addMore: true })], [saved('1-0', '100/arm.png')])
    const places = () => form.getState().data.children?.map(({ formFieldPath }) => formFieldPath.split('/')[1])
    // The empty place 1-1 follows the saved picture already, so asking for one more must not lead
    // to 1-2.
    act(() => props().onControlAdd?.('Visit (Adult) 1.5+.2/1-0', false))
    expect(places()).toEqual(['1-0', '1-1'])
    // The latest drawing was that of the empty place 1-1, so this picture fills the last place,
    // and 1-2 has to follow.
    act(() => props().onChange?.('100/leg.png', []))
    expect(places()).toEqual(['1-0', '1-1', '1-2'])
  })

  it('in place of the buttons gets the answers by name, and chooses among them', () => {
    const props = register<DisplayProps>('button')
    const [malaria, measles] = ['Malaria', 'Measles'].map(anAnswer)
    const answers = [malaria, measles] as Answer[]
    const form = show(
      [anObs(1, 'Coded', { concept: { answers }, flags: { multiSelect: true } })],
      [saved('1-0', malaria)],
    )
    const [first, second] = props().options as [ShownOption, ShownOption]
    // Several can be chosen, so the value is a list even with one answer in it.
    expect([first, props().value]).toEqual([{ name: 'Malaria', value: 'answer-Malaria' }, [first]])
    // The component hands back pairs of name and value, yet the form must save the full answers
    // that they stand for.
    act(() => props().onValueChange([first, second], []))
    expect(form.getValue().observations.map(({ value }) => value)).toEqual(answers)
  })

  it('for a type of control tells its whole value, and has scripts run once for each change', () => {
    const props = register<ChildProps>('Scale')
    const events = { onValueChange: 'form => form.getById(2).setValue((form.getById(2).getValue() ?? "") + "+")' }
    const form = show([{ ...anObs(1, 'Text', { events }), type: 'scale' }, anObs(2)])
    const { formFieldPath: path = '', onValueChanged, onEventTrigger } = props()
    // The component triggers the event from within its callback. The change has run the script by
    // then, so this trigger is dropped and one plus sign remains.
    act(() => onValueChanged?.(path, { value: 'x', comment: 'n' }, [], () => onEventTrigger?.(path, 'onValueChange')))
    expect(form.getValue().observations).toMatchObject([{ value: 'x', comment: 'n' }, { value: '+' }])
    // Outside the callback the same trigger counts, and the script runs a second time.
    act(() => onEventTrigger?.(path, 'onValueChange'))
    expect(form.getValue().observations[1]).toMatchObject({ value: '++' })
  })

  it('may lay out the members of a section with the library’s own components', () => {
    // The section's own definition, children and value are taken out, so that the rest, such as
    // the callbacks, can go to each member.
    replace('section', ({ children = [], metadata, value, ...handedDown }: ChildProps) =>
      [...children].map(({ control, ...record }) => {
        const Member = componentStore.getRegisteredComponent(control?.type) as ComponentType<ChildProps>
        const instance = { metadata: control ?? metadata, value: record.value, formFieldPath: record.formFieldPath }
        // The member's own parts come last and win over those handed down from the section, above
        // all the path by which changes are reported.
        return <Member key={record.key} {...handedDown} {...instance} />
      }),
    )
    const events = { onValueChange: 'form => form.getById(3).setValue((form.getById(3).getValue() ?? "") + "+")' }
    const counted = anObs(2, 'Numeric', { events, hiAbsolute: 250 })
    const form = show([aSection(1, [counted, anObs(3)])], [saved('2-0', 7)])
    expect(form.getValue().observations).toMatchObject([{ value: 7 }])
    // 300 exceeds the limit of 250: the value is still taken, the finding raised and the script
    // run, all through the handed down callbacks.
    fireEvent.change(document.querySelector('input') as Element, { target: { value: '300' } })
    expect(form.getValue()).toMatchObject({
      observations: [{ value: '300' }, { value: '+' }],
      errors: [[{ message: 'minMaxRange' }]],
    })
  })

  it('of a section is given no member that was removed, at any depth', () => {
    const props = register<ChildProps>('section')
    const repeated = anObs(3, 'Text', { flags: { addMore: true } })
    const removed = { voided: true, inactive: true }
    // Section 1 does not repeat and adds nothing to the paths. Of section 2 the first instance
    // keeps one of its two texts, while the second has nothing but a removed one and so counts as
    // removed itself.
    const observations = [saved('2-0/3-0', 'a'), saved('2-0/3-1', undefined, removed), saved('2-1/3-0', 'b', removed)]
    show([aSection(1, [aSection(2, [repeated], { addMore: true })])], observations)
    // Gives the end of each path followed by the same for its children, which keeps the nesting
    // visible.
    const pathsIn = (records: ChildProps['children'] = []): unknown[] =>
      [...records].map(({ formFieldPath, children }) => [formFieldPath.split('.2/')[1], ...pathsIn(children)])
    // The registered component draws no members, so the properties noted are those of the outer
    // section.
    expect(pathsIn(props().children)).toEqual([['2-0', ['2-0/3-0']]])
  })

  it('may stand around the library’s own: sections, marks and notes are as without it', () => {
    // The name inside the arrow function is read when it draws, and by then holds the library's
    // own component, so it does not draw itself.
    const Section = replace<ChildProps>('section', props => <Section {...props} />)
    const ObsControl = replace<ChildProps>('obsControl', props => <ObsControl {...props} />)
    const mandatory = anObs(4, 'Text', { flags: { mandatory: true } })
    const form = aForm([aSection(1, [anObs(2, 'Text', { flags: { notes: true } }), mandatory]), anObs(3)])
    const marked = () => document.querySelectorAll('.form-builder-error').length
    document.body.innerHTML = '<div id="vitals"></div>'
    // The sections start folded, hence the click that opens the first one.
    const container = renderWithControls(form, [], 'vitals', true)
    fireEvent.click(screen.getByText('Control 1'))
    // The mandatory field is empty, but nothing is marked before the first entry.
    expect(marked()).toBe(0)
    fireEvent.change(screen.getByLabelText('Control 3'), { target: { value: 'w' } })
    expect(marked()).toBe(1)
    fireEvent.click(screen.getByRole('button', { name: 'Notes' }))
    // Control 2 has no value, so this note stands alone, which is a finding of its own.
    fireEvent.change(screen.getByPlaceholderText('Notes'), { target: { value: 'alone' } })
    fireEvent.change(screen.getByLabelText('Control 3'), { target: { value: 'x' } })
    // The section that was opened by hand must not fold again when values change.
    expect(screen.getByRole('button', { name: 'Control 1' }).getAttribute('aria-expanded')).toBe('true')
    expect(
      container
        .getValue()
        .errors?.flat()
        .map(({ message }) => message),
    ).toEqual(['noteAlone', 'mandatory'])
  })

  it('may tell what it finds after each drawing, and comes to an end', () => {
    componentStore.registerComponent('Strict', Strict)
    const form = show([anObs(1, 'Strict'), anObs(2)], [saved('1-0', 'x')])
    expect(form.getValue()).toMatchObject({ observations: [{ value: 'x' }], errors: [[{ message: 'never right' }]] })
    // Repeating a known finding changes nothing, so the drawings stop after a few.
    expect(drawn.mock.calls.length).toBeLessThan(5)
  })

  it('stops a save by what it finds also in a folded section, and far down a long form', () => {
    componentStore.registerComponent('Strict', Strict)
    document.body.innerHTML = '<div id="vitals"></div>'
    // The identifiers run from 10 to 69 and so collide with none of the others.
    const long = Array.from({ length: 60 }, (_, index) => anObs(index + 10))
    const controls = [aSection(1, [aSection(2, [anObs(3, 'Strict')])]), ...long, anObs(90, 'Strict')]
    const form = renderWithControls(aForm(controls), [saved('3-0', 'x'), saved('90-0', 'x')], 'vitals', true)
    // One finding comes from two folded sections deep, the other from below sixty fields, and
    // neither may wait until it is seen.
    expect(form.getValue().errors).toHaveLength(2)
    expect(document.querySelectorAll('.closing-group-controls')).toHaveLength(2)
  })

  it('may be one of the library’s own under another key, whose checks then count', () => {
    // The component of one datatype serves another key here, and its check of limits has to come
    // along.
    componentStore.registerComponent('Score', componentStore.getRegisteredComponent('numeric') as object)
    const form = show([anObs(1, 'Score', { hiAbsolute: 15 })])
    fireEvent.change(document.querySelector('input') as Element, { target: { value: '16' } })
    // The 16 is above 15 and gets its finding, but stays in the form as it was typed.
    expect([firstValue(form), form.getValue().errors]).toEqual(['16', [[{ type: 'error', message: 'minMaxRange' }]]])
  })
})
