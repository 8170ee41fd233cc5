import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ordersAt } from '../../../../tests/treatment/records'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { aPrescriber, LONG_TERM, namesOf, PATIENT, type Prescriber } from '../testTreatment'
import type { EntryForm } from './entryForm'

const inDays = (days: number) => DateUtil.addDays(DateUtil.today(), days)

let doctor: Prescriber
beforeEach(async () => {
  doctor = await aPrescriber()
})

describe('the configuration of a tab', () => {
  it('offers its own lists in the order of the hospital, and keeps the master lists for the arithmetic', async () => {
    const [all, own] = [await doctor.page.treatmentConfig(), await doctor.page.treatmentConfig(LONG_TERM)]
    expect(all.getFrequencies().slice(0, 3)).toMatchObject([
      { name: 'SOS' },
      { name: 'Immediately' },
      { name: 'Once a day' },
    ])
    expect(own.getDoseUnits().map(({ name }) => name)).toEqual(['Tablet(s)', 'IU'])
    expect(own.doseUnits).toEqual(all.doseUnits)
    expect([all.isDropDown(), all.allowNonCodedDrugs(), own.isDropDown(), own.allowNonCodedDrugs()]).toEqual([
      false,
      true,
      true,
      false,
    ])
  })

  it('takes no free text when the hospital has no concept for it', async () => {
    doctor.device.server.faults.add({ request: '*/globalproperty', status: 200, body: '' })
    expect((await doctor.page.treatmentConfig()).allowNonCodedDrugs()).toBe(false)
  })
})

describe('the drug', () => {
  it('is found by its name or by a synonym, within the set of the tab', async () => {
    const labels = async (text: string) => (await doctor.board.entry.getDrugs(text)).map(({ label }) => label)
    expect(await labels('ACETAMIN')).toEqual([
      'Acetaminophen => Paracetamol 500 mg Tablet (Tablet)',
      'Acetaminophen => Paracetamol 125 mg/5 ml Syrup (Syrup)',
    ])
    // Somebody has pasted it, or takes a letter of the chosen one back.
    expect(await labels('Paracetamol 125 mg/5 ml Syrup (Syru')).toEqual(['Paracetamol 125 mg/5 ml Syrup (Syrup)'])
    const names = async (text: string) => (await doctor.board.entry.getDrugs(text)).map(({ foundBy }) => foundBy)
    expect([await names('glyb'), await names('cetir')]).toEqual([['Glyburide'], ['Cetirizine 10 mg Tablet']])
    // The server makes no difference between a letter with an accent and one without.
    const concept = { names: [{ name: 'Paracétamol (acétaminophène)' }] }
    const results = [{ uuid: 'syrup', name: 'Paracétamol', concept }]
    doctor.device.server.faults.add({ request: '*/drug', status: 200, body: { results }, times: 2 })
    expect(await labels('paracetamol')).toEqual(['Paracétamol'])
    expect(await labels('paracetamol (acet')).toEqual(['Paracétamol (acétaminophène) => Paracétamol'])
    await doctor.open('own', { inputOptionsConfig: { drugConceptSet: 'Antibiotics' } })
    expect(await labels('met')).toEqual(['Metronidazole 400 mg Tablet (Tablet)'])
  })

  it('must be chosen or accepted, and brings nothing of an earlier choice', async () => {
    const { entry } = doctor.board
    await doctor.add('"Herbal tea "')
    await doctor.add('"Herbal tea"')
    entry.closeDialog()
    entry.form.onAccept()
    entry.add()
    expect([namesOf(doctor.lines), entry.formInvalid]).toEqual([['Herbal'], true])
    await doctor.add('Cetirizine')
    expect(doctor.lines.map(line => line.toRecord())).toMatchObject([
      { drugNonCoded: 'Herbal tea', concept: doctor.board.tab.config.nonCodedDrugconcept, drug: undefined },
      { drugNonCoded: undefined, concept: undefined, drug: { form: 'Tablet' } },
    ])
  })

  it('takes the units and the route of its form along when another one is chosen, but none that the doctor chose', async () => {
    const { entry } = doctor.board
    const choose = async (name: string) => {
      entry.form.typeName(name)
      const [found] = await entry.getDrugs(name)
      if (found) entry.form.onSelect(found)
      return [entry.form.line.doseUnits, entry.form.line.route]
    }
    expect(await choose('Ceftriaxone')).toEqual(['ml', 'Intramuscular'])
    expect(await choose('Permethrin')).toEqual([undefined, undefined])
    entry.form.set('route', 'Topical')
    expect(await choose('Oral Rehydration')).toEqual([undefined, 'Topical'])
    // Nor does a whole name replace them that is typed and left.
    const [found] = await entry.getDrugs('Ceftriaxone')
    if (found) entry.form.recognize(found)
    expect([entry.form.line.doseUnits, entry.form.line.route]).toEqual(['ml', 'Topical'])
  })

  it.each([
    ['Cetirizine 10 mg Tablet', 'Cetirizine 10 mg Tablet'],
    ['Glyburide', undefined],
  ])('that was accepted as %s before the list came is %s on the list', async (name, expected) => {
    const { entry } = doctor.board
    entry.form.typeName(name)
    entry.form.onAccept()
    for (const found of await entry.getDrugs(name)) entry.form.recognize(found)
    expect([entry.form.line.drug?.name, entry.form.line.isNonCodedDrug]).toEqual([expected, !expected])
  })

  it('is said to need the server when the drop-down gets no answer', async () => {
    doctor.device.server.faults.add({ request: '*/drug', cut: true })
    expect((await doctor.open(LONG_TERM)).entry.drugs.state).toBe('needsServer')
  })
})

describe('the form', () => {
  it.each<[string, (form: EntryForm) => void, string | undefined]>([
    ['a dose that is no number', form => form.setNumber('dose', '1-2'), 'dose'],
    [
      'a dose that is no number beside a fraction',
      form => void [form.setDoseFraction({ value: 0.5 }), form.setNumber('dose', '1,5')],
      'dose',
    ],
    ['no dose', form => form.setNumber('dose', null), 'dose'],
    ['a dose of 0', form => void [form.setNumber('dose', 0), form.setNumber('quantity', 1)], 'dose'],
    ['only a fraction', form => void [form.setNumber('dose', null), form.setDoseFraction({ value: 0.5 })], undefined],
    [
      'a cream without a dose',
      form => void [form.setNumber('dose', null), form.set('route', 'Topical'), form.setNumber('quantity', 1)],
      undefined,
    ],
    [
      'a day without its doses',
      form => void [form.toggleFrequency(), form.setNumber('morningDose', 1)],
      'afternoonDose',
    ],
    [
      'a day of which every dose is 0',
      form => {
        form.toggleFrequency()
        for (const time of ['morningDose', 'afternoonDose', 'eveningDose'] as const) form.setNumber(time, 0)
        form.setNumber('quantity', 1)
      },
      'morningDose',
    ],
    ['half a day', form => form.setNumber('duration', 1.5), 'duration'],
    ['a telephone number of days', form => form.setNumber('duration', 9_864_235_158), 'duration'],
    ['a quantity of 0', form => form.setNumber('quantity', 0), 'quantity'],
  ])('with %s', async (_, change, fault) => {
    const { entry } = doctor.board
    await doctor.enter('Cetirizine')
    change(entry.form)
    entry.add()
    expect([doctor.lines.length, entry.focus.field]).toEqual(fault ? [0, fault] : [1, 'drugName'])
  })

  it('finds no fault with an empty form when "Add" is pressed twice', async () => {
    const { entry } = doctor.board
    await doctor.add('Cetirizine')
    entry.add()
    expect([doctor.lines.length, entry.formInvalid, entry.focus.field]).toEqual([1, false, 'drugName'])
  })

  it('holds the doctor in three ways', async () => {
    const { board } = doctor
    expect(board.contextChange()).toEqual({ allow: true })
    board.entry.form.setNumber('dose', 'x')
    expect([board.contextChange(), board.entry.formInvalid]).toEqual([{ allow: false }, true])
    await doctor.enter('Cetirizine')
    expect(board.contextChange().errorMessage).toBe('MEDICATION_NOT_ADDED_KEY')
    board.entry.clearForm()
    board.actions.refill(doctor.saved('Metformin'))
    await doctor.stop('Metformin')
    expect(board.contextChange().errorMessage).toBe('MEDICATION_STOPPED_AND_ORDERED_KEY')
  })

  it('saves no drug that is over already, as when a day of January is typed in December', async () => {
    await doctor.add('Cetirizine', { start: inDays(-360) })
    expect(doctor.board.contextChange().errorMessage).toBe('MEDICATION_OVER_BY_NOW_KEY')
    doctor.leave()
    expect([await doctor.save(), doctor.errors, doctor.atServer()]).toEqual([false, ['MEDICATION_OVER_BY_NOW_KEY'], []])
  })

  it.each(['allMedicines', LONG_TERM])(
    'has a saved dose in one field, to be typed over as a whole, in %s',
    async tab => {
      const { actions, entry } = await doctor.open(tab)
      actions.revise(doctor.saved('Amlodipine'))
      expect(entry.form.shownIn('dose')).toBe(1.5)
      entry.form.setNumber('dose', 2)
      entry.add()
      await doctor.save()
      expect(doctor.atServer()).toEqual(['REVISE Amlodipine 5 mg Tablet: 2 Tablet(s) Once a day for 60 Day(s)'])
    },
  )

  it('never adds a chosen fraction to one that is typed', async () => {
    const { form } = doctor.board.entry
    const dosed = () => [form.shownIn('dose'), form.line.getDoseAndUnits().trim()]
    const half = { value: 0.5, label: '½' }
    form.setNumber('dose', 1)
    form.setDoseFraction(half)
    expect(dosed()).toEqual([1, '1½'])
    form.setNumber('dose', 1.5)
    expect(dosed()).toEqual([1.5, '1½'])
    form.setDoseFraction(half)
    expect(dosed()).toEqual([1, '1½'])
    form.setNumber('dose', 2)
    expect(dosed()).toEqual([2, '2½'])
  })

  it('keeps what is not added yet when another drug is to be revised or edited', async () => {
    const { actions, entry } = doctor.board
    const inForm = () => entry.form.line.getDisplayName()?.split(' ')[0]
    await doctor.add('Cetirizine')
    await doctor.enter('Zinc')
    actions.revise(doctor.saved('Metformin'))
    for (const line of doctor.lines) entry.edit(line)
    expect([inForm(), doctor.errors]).toEqual(['Zinc', ['MEDICATION_NOT_ADDED_KEY']])
    entry.add()
    for (const name of ['Metformin', 'Amlodipine']) actions.revise(doctor.saved(name))
    expect(inForm()).toBe('Amlodipine')
  })

  it('puts an edit in the place of its own line, wherever that has moved', async () => {
    const { entry, newOrders } = doctor.board
    for (const name of ['Cetirizine', 'Zinc', 'Calcium']) await doctor.add(name)
    const [first, second] = doctor.lines
    if (!first || !second) throw new Error('Nothing was added')
    entry.edit(second)
    newOrders.remove(first)
    entry.form.setNumber('dose', 2)
    entry.add()
    expect(doctor.lines.map(({ quantity }) => quantity)).toEqual([20, 10])
    const [edited = second] = doctor.lines
    entry.edit(edited)
    newOrders.remove(edited)
    entry.add()
    expect(namesOf(doctor.lines)).toEqual(['Calcium', 'Zinc'])
  })
})

describe('a conflict', () => {
  it('is refilled from the end of the order in the way', async () => {
    const { entry } = doctor.board
    await doctor.add('Metformin', { dose: 2 })
    expect([entry.alreadyActiveSimilarOrder?.key, doctor.lines.length]).toEqual([doctor.saved('Metformin').key, 0])
    const start = DateUtil.addSeconds(doctor.saved('Metformin').effectiveStopDate, 1)
    entry.refillConflictingDrug()
    await doctor.save()
    expect(doctor.board.tab.saved.filter(line => line.isScheduled())).toMatchObject([
      { effectiveStartDate: start, dosage: '2 Tablet(s)' },
    ])
  })

  it.each([
    ['dated back', () => doctor.page.retrospectiveEntryService.resetRetrospectiveEntry(inDays(-20))],
    ['made in an earlier encounter', () => doctor.page.clinicalController.arrive('', { encounterUuid: 'earlier' })],
  ])('among entries that are %s is refilled from the day that the dialog tells', async (_, begin) => {
    begin()
    doctor.consultation.encounterDateTime = inDays(-20)
    await doctor.open()
    for (const dose of [2, 1]) await doctor.add('"Tea"', { dose })
    expect(doctor.board.entry.refillStart).toEqual(inDays(-15))
    doctor.board.entry.refillConflictingDrug()
    expect(doctor.lines.map(line => line.effectiveStartDate)).toEqual([inDays(-20), inDays(-15)])
  })

  it('is revised when it is saved, and edited when it is not', async () => {
    const { entry } = doctor.board
    // The revision runs for longer than the order that it revises.
    for (const [dose, start] of [
      [2, undefined],
      [3, inDays(25)],
    ] as const) {
      await doctor.add('Metformin', { start })
      entry.reviseConflictingDrug()
      entry.form.setNumber('dose', dose)
      entry.add()
    }
    await doctor.save()
    expect(doctor.atServer()).toEqual(['REVISE Metformin 500 mg Tablet: 3 Tablet(s) Twice a day for 30 Day(s)'])
  })

  it('arises with a drug that is taken until its new dose begins', async () => {
    const { actions, entry } = doctor.board
    actions.revise(doctor.saved('Metformin'))
    entry.form.startOn(inDays(6))
    entry.add()
    await doctor.add('Metformin', { start: inDays(1) })
    expect(entry.alreadyActiveSimilarOrder?.key).toBe(doctor.saved('Metformin').key)
  })

  it('does not arise between the steps of a tapering dose', async () => {
    for (const step of [0, 1, 2])
      await doctor.add('Cetirizine', { dose: 3 - step, days: 2, start: step ? inDays(2 * step) : undefined })
    expect(await doctor.save()).toBe(true)
    expect(doctor.atServer()).toHaveLength(3)
  })
})

describe('the change of several durations', () => {
  it('works out quantity and end anew, for the ticked lines only', async () => {
    const { entry, newOrders } = doctor.board
    await doctor.add('Cetirizine', { start: inDays(5) })
    await doctor.add('Cetirizine')
    await doctor.enter('Zinc')
    entry.form.setNumber('quantity', 7)
    entry.add()
    const [later, shortened] = doctor.lines
    expect(shortened?.autoExpireDate).toBeTruthy()
    newOrders.bulkChangeDuration()
    newOrders.updateDuration(-1)
    newOrders.bulkDurationChangeDone()
    expect(doctor.lines.map(({ duration }) => duration)).toEqual([5, 5, 5])
    newOrders.bulkChangeDuration()
    newOrders.select(later ? [later] : [], false)
    newOrders.setBulk({ bulkDuration: 2, bulkDurationUnit: 'Week(s)' })
    expect(doctor.board.contextChange().errorMessage).toBe('MEDICATION_NOT_UPDATED_KEY')
    newOrders.bulkDurationChangeDone()
    expect(doctor.lines.map(({ quantity }) => quantity)).toEqual([10, 28, 7])
    expect(doctor.board.contextChange().errorMessage).toBe('MEDICATION_ALREADY_ACTIVE_KEY')
    if (later) newOrders.remove(later)
    await doctor.save()
    const saved = ordersAt(doctor.device.server, PATIENT).find(({ drug }) => drug?.name?.startsWith('Cetirizine'))
    expect(DateUtil.getDate(Number(saved?.effectiveStopDate))).toEqual(inDays(14))
  })

  it('keeps the quantity of a refilled cream, which follows from no dose', async () => {
    const { entry } = doctor.board
    await doctor.enter('Permethrin')
    entry.form.setNumber('dose', null)
    entry.form.set('route', 'Topical')
    entry.form.setNumber('quantity', 30)
    entry.form.setQuantityUnit('ml')
    entry.add()
    await doctor.save()
    const { actions, newOrders } = doctor.board
    actions.refill(doctor.saved('Permethrin'))
    newOrders.bulkChangeDuration()
    newOrders.setBulk({ bulkDuration: 10 })
    newOrders.bulkDurationChangeDone()
    const kept = { quantity: 30, quantityUnit: 'ml' }
    expect(doctor.lines).toMatchObject([{ duration: 10, ...kept }])
    const { entry: next } = doctor.board
    actions.revise(doctor.saved('Permethrin'))
    next.form.setFrequency('Once a day')
    next.form.setNumber('quantity', 40)
    next.form.setQuantityUnit('ml')
    next.add()
    expect(doctor.lines).toMatchObject([{ uniformDosingType: { frequency: 'Once a day' }, ...kept }, { quantity: 40 }])
  })

  it('works out the quantity of a refill behind a revision, too', async () => {
    await doctor.add('Zinc', { days: 10 })
    await doctor.save()
    doctor.board.actions.refill(doctor.saved('Zinc'))
    await doctor.save()
    const { actions, entry, newOrders, tab } = doctor.board
    const [first, next] = tab.saved.filter(line => line.getDisplayName()?.startsWith('Zinc'))
    if (!first || !next) throw new Error('Nothing was refilled')
    actions.revise(first)
    entry.form.set('additionalInstructions', 'With honey')
    entry.add()
    actions.refill(next)
    newOrders.bulkChangeDuration()
    newOrders.setBulk({ bulkDuration: 5 })
    newOrders.bulkDurationChangeDone()
    expect(doctor.lines.map(({ quantity }) => quantity)).toEqual([10, 10])
  })
})

it('hands out no hundred bottles when a refill gets another dose', async () => {
  const { actions, entry } = doctor.board
  actions.revise(doctor.saved('Amlodipine'))
  entry.form.setNumber('quantity', 1)
  entry.form.setQuantityUnit('Bottle(s)')
  entry.add()
  actions.refill(doctor.saved('Amlodipine'))
  const [revision] = doctor.lines
  if (revision) entry.edit(revision)
  entry.form.setNumber('dose', 2)
  entry.add()
  expect(doctor.lines).toMatchObject([{ quantityUnit: 'Bottle(s)' }, { quantityUnit: 'Tablet(s)' }])
})

it('gives a refill that is open in the form the dose of its order again when the revision is removed', async () => {
  const { actions, entry, newOrders } = doctor.board
  doctor.revise('Metformin', 2)
  actions.refill(doctor.saved('Metformin'))
  const [revision, refill] = doctor.lines
  if (!revision || !refill) throw new Error('Nothing was refilled')
  entry.edit(refill)
  newOrders.remove(revision)
  entry.form.setNumber('duration', 8)
  entry.add()
  expect(doctor.lines).toMatchObject([{ duration: 8, uniformDosingType: { dose: 1 } }])
})

it('works out the quantity after a number that was typed there by mistake and deleted', async () => {
  const { entry } = doctor.board
  await doctor.enter('Zinc', { days: null })
  for (const typed of [5, null]) entry.form.setNumber('quantity', typed)
  entry.form.setNumber('duration', 5)
  expect(entry.form.line.quantity).toBe(10)
})

it("another frequency changes the unit of a duration only while there is none: 2 weeks don't become 2 days", async () => {
  const { entry } = doctor.board
  await doctor.enter('Zinc', { days: null })
  const length = () => [entry.form.line.duration, entry.form.line.durationUnit, entry.form.line.quantity]
  entry.form.setFrequency('Once a week')
  entry.form.setNumber('duration', 2)
  expect(length()).toEqual([2, 'Week(s)', 2])
  entry.form.setFrequency('Once a day')
  expect(length()).toEqual([2, 'Week(s)', 14])
})

it('prescribes in days where the hospital hides the unit and names none', async () => {
  await doctor.open('own', { inputOptionsConfig: { hiddenFields: ['durationUnits'] } })
  const { entry } = doctor.board
  const [zinc] = await entry.getDrugs('Zinc')
  if (zinc) entry.form.onSelect(zinc)
  entry.form.setNumber('dose', 1)
  entry.form.setDoseUnits('Tablet(s)')
  entry.form.setFrequency('Twice a day')
  entry.form.setNumber('duration', 5)
  entry.add()
  expect(doctor.lines.map(line => line.toRecord())).toMatchObject([{ duration: 5, durationUnits: 'Day(s)' }])
})

it('counts the days before a later stop in the unit of the hospital, as its server knows no other', async () => {
  await doctor.open('own', { durationUnits: [{ name: 'Jour(s)', factor: 1 }] })
  await doctor.stop('Metformin')
  doctor.board.actions.setStopDay(doctor.saved('Metformin'), DateUtil.getDateWithoutTime(inDays(1)))
  await doctor.save()
  expect(doctor.atServer()).toEqual(['REVISE Metformin 500 mg Tablet: 1 Tablet(s) Twice a day for 1 Jour(s)'])
})

it('opens an action link with its values encoded, and no link that would run a script', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const { entry, tab } = doctor.board
  Object.assign(tab.patient, { identifier: 'A&B $&' })
  for (const link of [{ url: 'javascript:alert(1)' }, ...entry.treatmentActionLinks]) await entry.openActionLink(link)
  expect(open.mock.calls).toEqual([
    ['https://pharmacy.example/dispense?patient=A%26B%20%24%26&location=OPD', '_blank', 'noopener'],
  ])
})
