import { beforeEach, describe, expect, it, vi } from 'vitest'
import { clock } from '../../../util/dates/clock'
import { DrugOrderViewModel } from './drugOrderViewModel'
import { aConfig, aLine, aSavedLine, march, PARACETAMOL, TWICE_A_DAY } from './testLines'

const NOW = march(3, '12:00:00')
const dosing = (own: object) => ({ uniformDosingType: { ...TWICE_A_DAY, ...own } })
const variable = (morningDose: number, afternoonDose: number | null, eveningDose: number) => ({
  frequencyType: 'variable' as const,
  variableDosingType: { morningDose, afternoonDose, eveningDose, doseUnits: 'Tablet(s)' },
})

beforeEach(() => void vi.spyOn(clock, 'now').mockImplementation(() => new Date(NOW)))

describe('dose and quantity', () => {
  it.each([
    [2.5, 2, '½', '2½ Tablet(s)'],
    [0.5, null, '½', '½ Tablet(s)'],
    [1.67, 1, '⅔', '1⅔ Tablet(s)'],
    [1.25, 1, '1/4', '1 1/4 Tablet(s)'],
    [2.3, 2.3, undefined, '2.3 Tablet(s)'],
    [0.496, 0.496, undefined, '0.496 Tablet(s)'],
  ])('a dose of %d comes through any number of copies whole', (dose, whole, label, text) => {
    const copy = aLine(dosing({ dose })).copy().copy()
    expect([copy.uniformDosingType.dose, copy.uniformDosingType.doseFraction?.label]).toEqual([whole, label])
    expect(copy.getDoseAndUnits()).toBe(text)
    expect(copy.toRecord().dosingInstructions).toMatchObject({ dose })
    copy.setUniformDoseFraction()
    expect(copy.uniformDosingType).toEqual({ ...TWICE_A_DAY, dose })
  })

  it.each([
    [dosing({ dose: 1.5, frequency: 'Thrice a day' }), 23],
    [{ ...dosing({ dose: 0.1, frequency: 'Thrice a day' }), duration: 10 }, 3],
    [{ ...dosing({ frequency: 'Once a week' }), duration: 1, durationUnit: 'Month(s)' }, 5],
    [{ ...variable(1, null, 1), duration: 1, durationUnit: 'Week(s)' }, 14],
    [{ duration: 3, durationUnit: 'Moon(s)' }, 6],
    [dosing({ frequency: undefined }), 0],
    [dosing({ frequency: 'Now and then' }), Number.NaN],
    [{ duration: null }, Number.NaN],
    [{ quantity: 7, quantityEnteredManually: true }, 7],
  ])('%j needs %d', (fields, quantity) => expect(aLine(fields).quantity).toBe(quantity))

  it('keeps the quantity of a revision for one calculation', () => {
    const revision = aSavedLine().revise()
    revision.calculateQuantityAndUnit()
    expect(revision.getQuantityWithUnit()).toBe('12 Strip(s)')
    revision.calculateQuantityAndUnit()
    expect(revision.getQuantityWithUnit()).toBe('10 Tablet(s)')
  })

  it('takes only the units into the other kind of dosing, and only known defaults from a drug form', () => {
    const line = aLine({}, aConfig({ drugFormDefaults: { Syrup: { doseUnits: 'Spoon(s)', route: 'Oral' } } }))
    line.toggleFrequency()
    line.toggleFrequency()
    line.changeDrug(PARACETAMOL)
    expect(line.uniformDosingType).toEqual({ doseUnits: 'Tablet(s)' })
    line.changeDrug({ ...PARACETAMOL, form: 'Syrup' })
    expect([line.doseUnits, line.route]).toEqual([undefined, 'Oral'])
  })
})

it('tells which kind of dosing it has, and whether that is filled in', () => {
  const line = aLine()
  const said = () => [
    line.isFrequencyType('uniform'),
    line.isVariableDosingType(),
    line.isCurrentDosingTypeEmpty(),
    line.isVariableDoseEmpty(line.variableDosingType),
  ]
  expect(said()).toEqual([true, false, false, true])
  line.setFrequencyType('uniform')
  expect(line.getDoseAndUnits()).toBe('1 Tablet(s)')
  line.setFrequencyType('variable')
  expect([said(), line.doseUnits]).toEqual([[false, true, false, true], 'Tablet(s)'])
  line.doseUnits = undefined
  expect(line.isCurrentDosingTypeEmpty()).toBe(true)
  line.variableDosingType = { morningDose: 0, eveningDose: 1 }
  expect(said()).toEqual([false, true, false, false])
})

it('keeps a quantity and a unit that were typed, and shows its notes until it is copied', () => {
  const line = aLine({ quantity: 7, quantityUnit: 'Strip(s)' })
  line.toggleExtraInfo()
  Object.assign(line, { quantity: 7, quantityUnit: 'Strip(s)' })
  line.setQuantityEnteredManually()
  line.setQuantityUnitEnteredManually()
  line.calculateQuantityAndUnit()
  expect([line.getQuantityWithUnit(), line.showExtraInfo, line.copy().showExtraInfo]).toEqual([
    '7 Strip(s)',
    true,
    false,
  ])
})

it.each([
  [{}, 'all'],
  [{ drugConceptSet: 'Antibiotics' }, 'typed within a set'],
  [{ isDropDown: true }, 'all'],
  [{ drugConceptSet: 'Antibiotics', isDropDown: true }, 'listed'],
])('with the options %j drugs are %s', (options, expected) => {
  const config = aConfig(options)
  const ways = {
    all: config.isAutoCompleteForAllConcepts(),
    'typed within a set': config.isAutoCompleteForGivenConceptSet(),
    listed: config.isDropDownForGivenConceptSet(),
  }
  expect(Object.entries(ways).flatMap(([way, isSo]) => (isSo ? way : []))).toEqual([expected])
  expect(config.isAutoComplete()).toBe(expected !== 'listed')
})

describe('the duration unit of a frequency', () => {
  const unitOf = (frequency: string, weekly = '(3 - 2) / (1 + 2 * 3)') => {
    const frequencyDefaultDurationUnitsMap = [
      { minFrequency: '1/7', maxFrequency: 2, defaultDurationUnit: 'Day(s)' },
      { minFrequency: '', maxFrequency: weekly, defaultDurationUnit: 'Week(s)' },
      { maxFrequency: '1/30', defaultDurationUnit: 'Month(s)' },
    ]
    const line = aLine({ ...dosing({ frequency }), durationUnit: 'own' }, aConfig({ frequencyDefaultDurationUnitsMap }))
    line.calculateDurationUnit()
    return line.durationUnit
  }

  it('is that of the last range which holds it', () => {
    const frequencies = ['Twice a day', 'Once a week', 'Once a month', 'Thrice a day', 'Now and then']
    expect(frequencies.map(name => unitOf(name))).toEqual(['Day(s)', 'Week(s)', 'Month(s)', 'own', 'own'])
  })

  it.each(['alert(1)', '1/', '(1', '1 2'])('is never found by running "%s"', bound =>
    expect(() => unitOf('Twice a day', bound)).toThrow('not a number'),
  )
})

it('describes a line', () => {
  const line = aLine({ instructions: 'After meals', route: 'Oral' })
  expect([
    line.getDescriptionWithQuantity(),
    line.getDescriptionWithoutRoute(),
    line.getDescriptionWithoutRouteAndDuration(),
    aLine({ instructions: 'As directed' }).getDescriptionWithoutDuration(),
    aLine({ ...variable(1, null, 0.5), asNeeded: true, simpleDrugForm: true }).getDescriptionWithQuantity(),
    aLine(variable(0, 0, 0)).getDescription(),
    aLine({ span: { 'Day(s)': 5, 'Month(s)': 0, 'Week(s)': 2 } }).getSpanDetails(),
  ]).toEqual([
    '1 Tablet(s), Twice a day, After meals, Oral - 5 Day(s)(10 Tablet(s))',
    '1 Tablet(s), Twice a day, After meals - 5 Day(s)',
    '1 Tablet(s), Twice a day, After meals',
    '1 Tablet(s), Twice a day',
    '1-0-½ Tablet(s), as needed, 5 Day(s)',
    '5 Day(s)',
    '- 5 Day(s) + 2 Week(s)',
  ])
})

it('writes numbers with the decimal sign of the language, as they are typed', () => {
  document.documentElement.lang = 'pt-BR'
  const line = aLine({ ...dosing({ dose: 2.125, doseUnits: 'ml' }), quantity: 30.5, quantityEnteredManually: true })
  expect(line.getDescriptionWithQuantity()).toBe('2,125 ml, Twice a day, 5 Day(s)(30,5 ml)')
  document.documentElement.lang = 'en'
})

describe('a saved order', () => {
  const withInstructions = (administrationInstructions: string) =>
    aSavedLine({ dosingInstructions: { administrationInstructions, doseUnits: 'ml' } })

  it.each([
    ['{"morningDose":1,"eveningDose":2}', { dosage: '1-0-2 ml', frequencyType: 'variable' }],
    ['{"dose":"2 drops","doseUnits":"Drop(s)"}', { dosage: '2 Drop(s)', reverseSynced: true }],
    ['With plenty of water', { additionalInstructions: 'With plenty of water' }],
    ['null', { dosage: '', additionalInstructions: undefined }],
  ])('is read with the instructions %s', (text, read) => expect(withInstructions(text)).toMatchObject(read))

  it('tells of its attributes only what is set or was saved', () => {
    const line = aSavedLine({ orderAttributes: [{ name: 'Dispensed', value: 'false', obsUuid: 'obs' }] })
    expect(line.getOrderAttributesAsObs()).toEqual([
      { uuid: 'obs', value: false, orderUuid: 'saved', concept: { uuid: 'dispensed' } },
    ])
  })

  it.each([
    [{}, true, false],
    [{ effectiveStopDate: NOW }, true, false],
    [{ effectiveStopDate: march(2) }, false, false],
    [{ effectiveStartDate: march(4) }, true, true],
    [{ effectiveStartDate: march(4), dateStopped: march(2) }, false, false],
    // By the server's clock, which is ahead of the device's.
    [{ dateStopped: march(3, '12:05:00') }, false, false],
    [{ dateStopped: march(3, '23:59:59') }, true, false],
  ])('with %j is active: %s, scheduled: %s', (record, ...status) => {
    const line = aSavedLine(record)
    expect([line.isActive(), line.isScheduled()]).toEqual(status)
    expect([line.isStopped(), line.discontinued()]).toEqual([line.isDiscontinuedOrStopped(), false])
  })

  it('is refilled from the second after its end, without what belonged to it alone', () => {
    const source = aSavedLine({ action: 'REVISE', previousOrderUuid: 'old', orderGroup: { uuid: 'group' } })
    Object.assign(source, { mark: 'toStop', dateStopped: NOW })
    const refill = source.refill()
    expect(refill).toMatchObject({ effectiveStopDate: march(11, '10:00:00'), mark: undefined, uuid: undefined })
    expect(refill.toRecord()).toMatchObject({
      action: 'NEW',
      scheduledDate: march(6, '10:00:00'),
      dateStopped: null,
      previousOrderUuid: undefined,
      orderGroup: { uuid: undefined },
    })
    const ended = aSavedLine({ effectiveStopDate: march(2), duration: null }).refill()
    expect(ended).toMatchObject({ effectiveStartDate: NOW, scheduledDate: null, effectiveStopDate: null })
  })

  it('is revised from now on, or from its own start when that is still to come', () => {
    const revision = { action: 'REVISE', previousOrderUuid: 'saved', scheduledDate: null }
    expect(aSavedLine().revise().toRecord()).toMatchObject(revision)
    expect(aSavedLine({ effectiveStartDate: march(4) }).revise().scheduledDate).toEqual(march(4))
  })

  it('gets the default instructions neither when it is read nor when it is revised', () => {
    const config = aConfig({ defaultInstructions: 'After meals' })
    expect(new DrugOrderViewModel(config).instructions).toBe('After meals')
    expect(aSavedLine({}, config).revise().instructions).toBeUndefined()
  })
})
