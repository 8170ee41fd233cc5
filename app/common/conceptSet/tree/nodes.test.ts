/*
 * Builds small trees of form nodes from a concept name, its settings and saved members, changes
 * them as a user of the form would, and checks what comes out. Many tests write to a node's value
 * or toggle an answer, then read problem() or the text that toSave() makes of the tree. In that
 * text a plus marks a new observation, a minus a saved one that is now voided, and no sign a saved
 * one that stays. Within a test the later expectations build on the state that the earlier steps
 * left behind.
 */
import { describe, expect, it, vi } from 'vitest'
import type { ConceptRecord } from '../../records/metadata'
import { clock } from '../../util/dates/clock'
import type { ConceptSettings } from '../concepts/conceptSetUi'
import { answer, aTree, field, saved, toSave } from '../testForms'
import type { BooleanObservation } from './booleanObservation'
import type { MultiSelectObservation } from './multiSelectObservation'
import type { Observation } from './observation'
import { ObservationMapper } from './observationMapper'
import type { ObservationNode } from './observationNode'
import type { TabularObservations } from './tabularObservations'
import { drawnMembersOf, type Problem } from './treeNode'

it.each<[string, ConceptSettings, unknown, unknown]>([
  ['Weight', {}, 50.5, true],
  ['Pulse', {}, 80, false],
  ['Waist Data', {}, 80.5, true],
  ['Posture', { autocomplete: true }, answer('Lying'), false],
  ['Posture', { multiSelect: true }, undefined, false],
])('%s with %j tells its settings, and whether it takes decimals', (name, settings, value, takesDecimals) => {
  // Object.assign writes through accessors, so on an Observation this runs the value setter and
  // its range check, just as a plain assignment would.
  const node = Object.assign(aTree(name, { [name]: settings }), { value })
  expect([node.getConceptUIConfig(), node.isDecimalAllowed()]).toEqual([settings, takesDecimals])
})

describe('a plain field', () => {
  it('hands a search its answer by name, and takes what that finds', () => {
    const posture = aTree('Posture')
    posture.autocompleteValue = answer('Lying')
    // The getter gives the name for a search box to show, while the node still holds the whole
    // answer. That is why hasValueOf() recognises it right after the name was read.
    expect([posture.autocompleteValue, posture.hasValueOf(answer('Lying'))]).toEqual(['Lying', true])
    // Typed text is stored as it stands and not looked up among the answers, so both getters
    // return the same string.
    posture.autocompleteValue = 'Sit'
    expect([posture.autocompleteValue, posture.value]).toEqual(['Sit', 'Sit'])
  })

  // Each row gives a concept, its settings, the value written and the one problem expected. The
  // rows sit near the borders: 0 and false satisfy a required field while null and blank text do
  // not, '80.0' is refused for a whole number although it equals 80, and a coded field rejects
  // typed text that the text field Daily Work accepts.
  it.each<[string, ConceptSettings, unknown, Problem | undefined]>([
    ['Pulse', {}, '99', undefined],
    ['Pulse', {}, '231', 'range'],
    ['Pulse', {}, '80.0', 'decimal'],
    ['Pulse', {}, '8o', 'notAWholeNumber'],
    ['Temperature', {}, '37°', 'notANumber'],
    ['Pulse', { required: true }, 0, undefined],
    ['Pulse', { required: true }, '', 'required'],
    ['Height', {}, '100', undefined],
    ['Illness Duration', {}, 1e6, undefined],
    ['Illness Duration', {}, -1, 'range'],
    ['Diagnosed In', {}, '2026-03-05', undefined],
    ['Diagnosed In', {}, '2026-03-06', 'future'],
    ['Diagnosed In', { allowFutureDates: true }, '2026-03-06', undefined],
    ['Diagnosed In', { allowFutureDates: true }, '10000-01-01', 'date'],
    ['Diagnosed In', {}, 'Invalid Date', 'date'],
    ['Last Meal', {}, '2026-03-05 14:30', undefined],
    ['Last Meal', {}, '2026-03-05 14:31', 'future'],
    ['Last Meal', { allowFutureDates: true }, 'Invalid Datetime', 'dateTime'],
    ['Posture', { autocomplete: true }, 'Sit', 'unchosen'],
    ['Posture', { freeTextAutocomplete: true }, 'Sit', 'unchosen'],
    ['Daily Work', { freeTextAutocomplete: true }, 'Weaver', undefined],
    ['Daily Work', { required: true }, ' \n', 'required'],
    ['Posture', { autocomplete: true }, '', undefined],
    ['Allergies Known', { required: true }, false, undefined],
    ['Allergies Known', { required: true }, null, 'required'],
  ])('%s with %j holding %j has the problem %s', (name, settings, value, problem) => {
    // Fixes the present at 5 March 2026, 14:30, as months count from 0 in a Date. A meal at 14:30
    // therefore passes and one at 14:31 lies in the future, while a plain date of 5 March passes
    // for the whole day.
    vi.spyOn(clock, 'now').mockReturnValue(new Date(2026, 2, 5, 14, 30))
    const node = aTree(name, { [name]: settings })
    node.value = value
    expect(node.problem(true)).toBe(problem)
  })

  it('is not required while it is disabled, or the form has no value', () => {
    const node = aTree('Pulse', { Pulse: { required: true } })
    // The argument says whether required fields are checked. The same empty Pulse is valid without
    // that check and invalid with it.
    expect([node.isValid(false), node.isValid(true)]).toEqual([true, false])
    node.disabled = true
    expect(node.isValid(true)).toBe(true)
  })

  // Shows which setting or data type wins when several apply. Pulse is numeric, but
  // getControlType() looks at freeTextAutocomplete before the data type; autocomplete is likewise
  // asked before dropdown. Birth Attendant matches none of the cases and ends as unknown.
  it.each<[string, ConceptSettings, string]>([
    ['Pulse', { freeTextAutocomplete: true }, 'freeTextAutocomplete'],
    ['Posture', { autocomplete: true, dropdown: true }, 'autocomplete'],
    ['Foot Check', { grid: true }, 'grid'],
    ['Birth Attendant', {}, 'unknown'],
  ])('%s with %j is drawn as %s', (name, settings, type) => {
    expect(aTree(name, { [name]: settings }).getControlType()).toBe(type)
  })

  // A default may name an answer by its name or its identifier. One that matches no answer is
  // dropped, and so is a list, even if the list holds a proper name: ['Lying'] is not the same as
  // 'Lying'.
  it.each<[string, string, ConceptSettings, string]>([
    ['Blood Pressure', 'Posture', { defaultValue: 'Lying' }, '+Posture=Lying'],
    ['Blood Pressure', 'Posture', { defaultValue: answer('Lying').uuid, multiSelect: true }, '+Posture=Lying'],
    ['Blood Pressure', 'Posture', { defaultValue: 'Kneeling' }, ''],
    ['Blood Pressure', 'Posture', { defaultValue: ['Lying'] }, ''],
    ['History and Examination', 'Chief Complaint Data', { defaultValue: 'Itch of the mind' }, ''],
  ])('in %s the coded %s takes of %j only an answer that it can show', (set, name, settings, toBeSaved) => {
    const root = aTree(set, { [name]: settings })
    const chosen = field<Observation | MultiSelectObservation>(root, 'Posture' === name ? name : 'Chief Complaint')
    // The second expectation follows from the first: the field holds Lying exactly in the rows
    // where something is to be saved.
    expect([toSave(root), chosen.hasValueOf(answer('Lying'))]).toEqual([toBeSaved, Boolean(toBeSaved)])
  })

  it('begins with the answer that a setting names, whose name is shown in another language', () => {
    const names = ['Couché', 'Lying'].map(name => ({ name }))
    // The answer is shown as Couché but lists Lying among its names. The default has to be
    // compared with the whole list, since a match on the shown name alone would not find it.
    const posture = { ...answer('Posture'), answers: [{ ...answer('Lying'), name: names[0], names }] }
    const root = new ObservationMapper().map([], posture as unknown as ConceptRecord, {
      Posture: { defaultValue: 'Lying' },
    })
    expect(root.toRecord().value).toMatchObject({ name: 'Couché' })
  })

  it('saves 0 and false, and voids what was cleared under its own identifier', () => {
    const members = [saved('Pregnancies', 2), saved('Living Children', 1), saved('Iron Tablets Given', true)]
    const root = aTree('Antenatal Visit', {}, members)
    field(root, 'Pregnancies').value = ''
    // Text from an input becomes the number 0 in the record. It must count as a value, or a saved
    // count of 1 would be voided where the user entered 0.
    field(root, 'Living Children').value = '0'
    field<BooleanObservation>(root, 'Iron Tablets Given').toggleSelection({ displayString: '', value: false })
    expect(toSave(root)).toBe('-Pregnancies, Living Children=0, Iron Tablets Given=false')
  })

  it('saves numbers as numbers and answers by their names, and nothing of how it is drawn', () => {
    const earlier = { ...saved('Weight', 50), encounterUuid: 'e1', comment: 'Dressed', observationDateTime: 5 }
    const weight = field(aTree('Nutrition', {}, [earlier]), 'Weight')
    // showComment only concerns drawing. It is set here because toEqual would then fail if it
    // leaked into the record.
    Object.assign(weight, { value: '51.5', showComment: true })
    const { concept: _, ...record } = weight.toRecord()
    const { concept: __, ...kept } = earlier
    // What the form does not show, such as the encounter identifier and the time, has to survive
    // from the earlier record. The value is now the number 51.5 and not the text '51.5'.
    expect(record).toEqual({ ...kept, value: 51.5, label: 'Weight', units: 'kg', voided: false })
    const illness = aTree('Illness')
    illness.toggleSelection(answer('Sugar Disease'))
    const { uuid } = answer('Sugar Disease')
    // Just these three properties of an answer are saved. The comparison would fail if a display
    // text or the list of names came along.
    expect(illness.toRecord().value).toEqual({ uuid, name: 'Sugar Disease', shortName: 'Diabetes' })
  })
})

/**
 * One value for each kind of field that can carry a note: a number, a coded answer, a grid, a
 * yes/no question and a Concept Details set. The yes/no value is false on purpose, as it must
 * count as an answer.
 */
const VALUES: Readonly<Record<string, unknown>> = {
  Pulse: 80,
  Posture: answer('Lying'),
  'Foot Check': answer('Numb'),
  'Allergies Known': false,
  'Clinic Sugar Data': 90,
}

it.each(Object.keys(VALUES))(
  'a note beside %s stops the save until there is a value, and a saved one goes with its value',
  name => {
    const config = { 'Foot Check': { grid: true } }
    // A grid has no value of its own. Its note sits on the group, but the answer has to be written
    // to a member, here the left foot.
    const holderIn = (node: Observation) => (name === 'Foot Check' ? field(node, 'Left Foot') : node)
    const node = aTree(name, config)
    node.comment = 'In pain'
    expect(node.problem(false)).toBe('noteAlone')
    holderIn(node).value = VALUES[name]
    expect(node.problem(false)).toBeUndefined()

    // With an identifier the record is mapped as one that was saved before. This sets up the
    // second half: clearing the value of a saved observation raises no objection, although its
    // note can still be read.
    const records = [{ ...node.toRecord(), uuid: 'saved' }]
    const earlier = new ObservationMapper().map(records, answer(name), config) as Observation
    holderIn(earlier).value = null
    expect([earlier.comment, earlier.problem(false)]).toEqual(['In pain', undefined])
  },
)

it('a picture that is taken away, to be restored perhaps, keeps its new note without an objection', () => {
  const picture = aTree('Consultation Picture')
  // Voiding makes atLeastOneValueSet() false even though the picture's path is still held. Without
  // the test for voided in problem(), the note would then be reported as standing alone.
  Object.assign(picture, { value: '100/heel.png', comment: 'Left heel' }).toggleVoidingOfImage()
  expect([picture.comment, picture.problem(false)]).toEqual(['Left heel', undefined])
})

describe('a Concept Details field', () => {
  const aSugar = () => aTree('Clinic Sugar Data') as unknown as ObservationNode

  it.each([
    ['70', false, undefined],
    ['90', false, undefined],
    ['141', true, undefined],
    ['1000', true, 'range'],
    ['', undefined, undefined],
  ])('takes %j for abnormal: %s, with the problem %s', (value, isAbnormal, problem) => {
    const node = aSugar()
    // Another value goes in first, so that the abnormal mark has to follow the last write and
    // cannot be a leftover or a mere starting state.
    node.value = '5'
    node.value = value
    expect([node.abnormalObs?.value, node.problem(true)]).toEqual([isAbnormal, problem])
  })

  it('is no longer unknown once it has a value', () => {
    const node = aSugar()
    // The note gives the reason for the missing value. Once the unknown member is true, the note
    // no longer counts as standing alone.
    Object.assign(node, { comment: 'No strips' }).toggleUnknown()
    expect([toSave(node), node.problem(false)]).toEqual(['+Clinic Sugar Unknown=true', undefined])
    node.value = 100
    expect(node.unknownObs?.value).toBe(false)
    // Clearing the value does not bring the unknown mark back, so the set ends with nothing to
    // save.
    node.value = ''
    expect(toSave(node)).toBe('')
  })

  it('needs its duration only with a value, and loses it with that value', () => {
    // durationRequired is set on the coded member, yet it is the surrounding set that reports the
    // missing duration.
    const root = aTree('History and Examination', { 'Chief Complaint': { durationRequired: true } })
    const node = field<ObservationNode>(root, 'Chief Complaint Data')
    expect(node.problem(true)).toBeUndefined()
    node.value = answer('Fever')
    expect(node.problem(true)).toBe('duration')
    field(root, 'Chief Complaint Duration').value = 60
    expect(node.problem(true)).toBeUndefined()
    // Clearing the complaint must take the duration of 60 with it; otherwise a duration would be
    // saved that belongs to no complaint.
    node.value = null
    expect(toSave(root)).toBe('')
  })

  it('marks a duration that is longer than its concept allows', () => {
    const node = aTree('Chief Complaint Data') as unknown as ObservationNode
    const duration = field(node, 'Chief Complaint Duration')
    // The limit has to be in place before the duration is written, because a numeric node compares
    // its value with the limits at the moment of writing. 2880 exceeds 1440, and the set reports
    // this as a duration problem and not as a range problem.
    Object.assign(duration.concept, { hiAbsolute: 1440 })
    node.value = answer('Fever')
    duration.value = 2880
    expect(node.problem(true)).toBe('duration')
  })

  // Two members share one input: a chosen answer goes to Illness and accepted free text to Other
  // Illness. The tests below check that at most one of them is live at a time.
  const freeText = { autocomplete: true, codedConceptName: 'Illness', nonCodedConceptName: 'Other Illness' }
  const anIllness = (...members: Parameters<typeof saved>[]) =>
    aTree(
      'Illness Data',
      { 'Illness Data': freeText },
      members.map(each => saved(...each)),
    ) as unknown as ObservationNode

  it('puts typed text in the place of a saved answer once it is accepted', () => {
    const node = anIllness(['Illness', 'Weak Heart'])
    node.value = 'Gout'
    // Typed text stays a problem until markAsNonCoded() accepts it. After that the saved Weak
    // Heart is voided and Gout is added as a new observation.
    expect(node.problem(true)).toBe('unaccepted')
    node.markAsNonCoded()
    expect([node.problem(true), toSave(node)]).toEqual([undefined, '-Illness, +Other Illness=Gout'])
    // Gout was never saved, so clearing it leaves no trace, while the voided answer stays in the
    // save because the stored record still has to be voided.
    node.value = ''
    expect([node.value, toSave(node)]).toEqual(['', '-Illness'])
  })

  it('takes saved text for accepted, and voids it when an answer is chosen', () => {
    const node = anIllness(['Other Illness', 'Gout'])
    expect([node.value, node.isValid(true)]).toEqual(['Gout', true])
    node.value = answer('Weak Heart')
    expect(toSave(node)).toBe('+Illness=Weak Heart, -Other Illness')
  })

  it('says which member its settings name in vain', () => {
    // The error comes while the tree is being built, hence the function around the call. It names
    // both the missing member and the set, so that the setting can be found.
    expect(() => aTree('Illness Data', { 'Illness Data': { ...freeText, codedConceptName: 'Cause' } })).toThrow(
      "Configuration Error: Concept 'Cause' is not a set member of 'Illness Data'.",
    )
  })
})

describe('a multi-select field', () => {
  const config = { 'Danger Signs': { multiSelect: true, required: true } }

  it('saves an observation for each answer, and voids or revives a saved one', () => {
    const root = aTree('Antenatal Visit', config, [saved('Danger Signs', 'Fits')])
    const signs = field<MultiSelectObservation>(root, 'Danger Signs')
    signs.toggleSelection(answer('Fits'))
    // Taking back the one saved answer voids it but leaves it in the field. hasValue() still
    // returns true at this point, while the required check no longer counts the answer.
    expect([signs.hasValue(), signs.problem(true)]).toEqual([true, 'required'])
    signs.toggleSelection(answer('Bleeding'))
    expect(toSave(root)).toBe('-Danger Signs, +Danger Signs=Bleeding')
    // Choosing Fits again revives the saved observation under its old identity, so it shows no
    // plus. Bleeding was new, and toggling it off drops it without a void.
    signs.toggleSelection(answer('Fits'))
    signs.toggleSelection(answer('Bleeding'))
    expect(toSave(root)).toBe('Danger Signs=Fits')
  })

  it('knows a saved answer by its identifier, whatever its name was then', () => {
    // The saved name differs from the present one and the identifier is the same, as after a
    // renaming or a change of language. Comparing names would treat Fits as a second answer and
    // save it twice.
    const fits = { ...saved('Danger Signs', 'Fits'), value: { uuid: answer('Fits').uuid, name: 'Convulsiones' } }
    const root = aTree('Antenatal Visit', config, [fits])
    const signs = field<MultiSelectObservation>(root, 'Danger Signs')
    expect(signs.hasValueOf(answer('Fits'))).toBe(true)
    signs.toggleSelection(answer('Fits'))
    expect(toSave(root)).toBe('-Danger Signs')
    signs.toggleSelection(answer('Fits'))
    expect([toSave(root), signs.hasValueOf(answer('Fits'))]).toEqual(['Danger Signs=Fits', true])
  })

  it('puts a further answer into the field of the data-defined form in which the others stand', () => {
    const place = { formNamespace: 'Zanvik', formFieldPath: 'Antenatal.1/2-0' }
    const root = aTree('Antenatal Visit', config, [{ ...saved('Danger Signs', 'Fits'), ...place }])
    field<MultiSelectObservation>(root, 'Danger Signs').toggleSelection(answer('Bleeding'))
    const signs = root.toRecord().groupMembers?.filter(({ concept }) => concept.name === 'Danger Signs')
    // toMatchObject also compares the length of arrays, so this proves that there are exactly two
    // observations and that the new one took over the place of the saved one.
    expect(signs).toMatchObject([place, place])
  })

  it('takes back an answer that was saved twice', () => {
    const fits = saved('Danger Signs', 'Fits')
    const root = aTree('Antenatal Visit', config, [fits, { ...fits, uuid: 'from another device' }])
    const signs = field<MultiSelectObservation>(root, 'Danger Signs')
    signs.toggleSelection(answer('Fits'))
    expect(toSave(root)).toBe('-Danger Signs, -Danger Signs')
    signs.toggleSelection(answer('Fits'))
    // Two devices may each have saved the same answer. Toggling off voids both records, but
    // toggling on revives just one, so that the answer does not return as a duplicate.
    expect(toSave(root)).toBe('-Danger Signs, Danger Signs=Fits')
  })

  it('has a copy without answers, which saves among the same members', () => {
    const root = aTree('Antenatal Visit', config, [saved('Danger Signs', 'Fits')])
    // The copy starts with no chosen answers but writes into the same member list as the original,
    // which is why its Bleeding turns up in the save of the root.
    const copy = field<MultiSelectObservation>(root, 'Danger Signs').cloneNew()
    copy.toggleSelection(answer('Bleeding'))
    expect([copy.getValues(), toSave(root)]).toEqual([['Bleeding'], 'Danger Signs=Fits, +Danger Signs=Bleeding'])
  })

  it('leaves the same answer in a neighbouring field alone', () => {
    const root = aTree('Foot Check', { 'Left Foot': { multiSelect: true } })
    const left = field<MultiSelectObservation>(root, 'Left Foot')
    field(root, 'Right Foot').toggleSelection(answer('Numb'))
    // Both feet offer the same answers. Removing Numb from the left foot must go by the field as
    // well as by the answer, or the right foot would lose its answer too.
    left.toggleSelection(answer('Numb'))
    left.toggleSelection(answer('Numb'))
    expect(toSave(root)).toBe('+Right Foot=Numb')
  })
})

describe('a table', () => {
  const config = { Ulcer: { isTabular: true }, 'Ulcer Signs': { multiSelect: true } }
  const aReview = () =>
    aTree('Chronic Care Review', config, [saved('Ulcer', [saved('Ulcer Width', 2), saved('Ulcer Signs', 'Pus')])])

  it('has one column for a multi-select field', () => {
    const { columns, rows } = field<TabularObservations>(aReview(), 'Ulcer')
    const names = ['Ulcer Site', 'Ulcer Width', 'Ulcer Infected', 'Ulcer Signs', 'Ulcer Picture']
    expect(columns.map(({ name }) => name)).toEqual(names)
    // A row's cells must line up with the columns, including those that have no saved value; this
    // row was saved with a width and signs only.
    expect(rows[0]?.cells.map(({ label }) => label)).toEqual(names)
  })

  it('has a copy with empty rows, which adds nothing to a save', () => {
    const root = aReview()
    const table = Object.assign(field<TabularObservations>(root, 'Ulcer'), { disabled: true })
    const copy = table.cloneNew()
    const [row] = table.rows
    Object.assign(row?.obsGroup ?? {}, { disabled: true })
    expect([row, row?.cloneNew()]).toMatchObject(Array(2).fill({ concept: { name: 'Ulcer' }, disabled: true }))
    // The copy keeps one empty row and the disabled state but no values. It has not been added to
    // the tree, so the save below shows the original alone.
    expect([copy.rows.length, copy.atLeastOneValueSet(), copy.disabled]).toEqual([1, false, true])
    expect(toSave(root)).toBe('Ulcer[Ulcer Width=2, Ulcer Signs=Pus]')
  })

  it('voids a removed row, no longer looks at it, and keeps one to type into', () => {
    const root = aReview()
    const table = field<TabularObservations>(root, 'Ulcer')
    field(root, 'Ulcer Width').value = 99
    expect(table.isValid(true)).toBe(false)
    // Looping over a copy of the rows keeps the loop to those present at the start, as removing
    // the last one leaves a fresh row in the table.
    for (const row of [...table.rows]) table.remove(row)
    // The width of 99 made the table invalid before. It now sits in a removed row, which is
    // neither checked nor counted as a value.
    expect([table.rows.length, root.isValid(true), root.atLeastOneValueSet()]).toEqual([1, true, false])
    field(root, 'Ulcer Width').value = 3
    // The old row is voided together with its members, and the 3 went into the fresh row, which is
    // saved as a new group.
    expect(toSave(root)).toBe('-Ulcer[-Ulcer Width, -Ulcer Signs], +Ulcer[+Ulcer Width=3]')
  })
})

it('a copy of a group is empty, has its own fields, and leaves out what was removed', () => {
  const config = {
    'Advice Topics': { multiSelect: true },
    'Home Medicine': { isTabular: true },
    'Home Sugar Reading': { multiple: 3 },
  }
  const members = [saved('Advice Topics', 'Diet'), saved('Advice Topics', 'Exercise'), saved('Daily Work', 'Weaver')]
  const root = aTree('Chronic Care Review', config, members)
  // Voided and hidden together mark a copy as removed. Of the three configured readings two are
  // left, and the clone must have just those two.
  Object.assign(field(root, 'Home Sugar Reading', 1), { voided: true, hidden: true })
  for (const name of ['Daily Work', 'Waist Data']) field(root, name).disabled = true
  const copy = root.cloneNew()
  const labels = drawnMembersOf(copy).map(({ label }) => label)
  expect(labels.filter(label => label === 'Home Sugar Reading')).toHaveLength(2)
  expect(labels.at(-1)).toBe('Medicines at Home')
  expect([field(copy, 'Daily Work').disabled, field(copy, 'Waist Data').disabled]).toEqual([true, false])
  expect(field(copy, 'Taken Regularly').uniqueId).not.toBe(field(root, 'Taken Regularly').uniqueId)
  // An answer given in the copy must reach neither the original nor bring back the original's Diet
  // and Exercise, so both trees are compared with what they would save.
  field<MultiSelectObservation>(copy, 'Advice Topics').toggleSelection(answer('Foot Care'))
  expect(toSave(copy)).toBe('+Advice Topics=Foot Care')
  expect(toSave(root)).not.toContain('Foot Care')
})
