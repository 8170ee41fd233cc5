/*
 * Invents the blood tests of a patient and answers them both as lines and as a table. Whether
 * somebody was tested follows from the patient's number alone. Each sample gets one `Dice` made
 * from that number and the sample's index, which is passed through all its tests in turn, so the
 * order of the draws is part of the outcome.
 */
import { core } from '../http/paths'
import { day, serverDate } from './dates'
import { conceptNamed } from './dictionary'
import type { Villager } from './population'
import { Dice, uuidOf } from './seed'

export const labResultsAddress = (patientUuid: string): string => `${core}/labOrderResults?patientUuid=${patientUuid}`
/**
 * Every ninth patient: 9, 18 and 27 were tested, 10 was not.
 */
export const wasTested = (number: number): boolean => number % 9 === 0

const panels = {
  'Complete Blood Count': ['Haemoglobin', 'White Cell Count', 'Platelet Count'],
  'Kidney Function': ['Creatinine', 'Urea'],
} as const
const single = ['Malaria Rapid Test', 'Blood Sugar Fasting'] as const

type Numeric = { readonly lowNormal: number; readonly hiNormal: number; readonly units: string }

function resultOf(testName: string, panelName: string | undefined, dice: Dice) {
  const concept = conceptNamed(testName) as unknown as Numeric & { answers: { display: string }[] }
  const line = {
    testName,
    testUuid: conceptNamed(testName).uuid,
    ...(panelName ? { panelName, panelUuid: conceptNamed(panelName).uuid } : {}),
  }
  // Without an upper limit the test is answered by a choice, so its concept needs `answers` to
  // pick from.
  if (!concept.hiNormal) {
    const result = dice.pick(concept.answers).display
    return {
      ...line,
      result,
      abnormal: result === 'Positive',
      minNormal: null,
      maxNormal: null,
      testUnitOfMeasurement: null,
    }
  }
  const { lowNormal, hiNormal, units } = concept
  // The draw is a percentage of the normal range and may leave it: between 12 and 16, a draw of
  // 120 gives 16.8, too high, and -20 gives 11.2, too low. Rounding comes before the comparison,
  // so `abnormal` agrees with the number that is shown.
  const value = Number((lowNormal + (hiNormal - lowNormal) * (dice.number(-30, 130) / 100)).toPrecision(3))
  return {
    ...line,
    result: String(value),
    abnormal: value < lowNormal || value > hiNormal,
    minNormal: lowNormal,
    maxNormal: hiNormal,
    testUnitOfMeasurement: units,
  }
}

/**
 * Sample 0 lies an hour after registration, sample 1 nine days later.
 */
function accession(person: Villager, at: number) {
  const dice = new Dice('accession', `${person.number}/${at}`)
  const when = {
    accessionUuid: uuidOf('accession', `${person.number}/${at}`),
    accessionDateTime: serverDate(person.registered.getTime() + at * 9 * day + 3_600_000),
  }
  // Each panel comes whole or not at all; the single tests always follow, so no sample is empty.
  const panelLines = Object.entries(panels).flatMap(([panel, tests]) =>
    dice.chance(0.7) ? tests.map(test => resultOf(test, panel, dice)) : [],
  )
  const lines = [...panelLines, ...single.map(test => resultOf(test, undefined, dice))]
  return lines.map(line => ({
    ...when,
    ...line,
    referredOut: false,
    uploadedFileName: null,
    notes: null,
    provider: 'Laboratory',
    accessionNotes: [],
  }))
}

/** The results of a patient's blood tests, line by line and as a table of dates against tests. */
export function labResults(person: Villager | undefined) {
  const results = person && wasTested(person.number) ? [0, 1].flatMap(at => accession(person, at)) : []
  const dates = [...new Set(results.map(({ accessionDateTime }) => accessionDateTime))]
  // A test keeps the place of its first line, but its limits and unit come from its last.
  const tests = [...new Map(results.map(line => [line.testName, line])).values()]
  return {
    results,
    tabularResult: {
      dates: dates.map((date, index) => ({ index, date })),
      orders: tests.map(({ testName, minNormal, maxNormal, testUnitOfMeasurement }, index) => ({
        index,
        testName,
        minNormal,
        maxNormal,
        testUnitOfMeasurement,
      })),
      values: results.map(({ accessionDateTime, testName, result, abnormal }) => ({
        dateIndex: dates.indexOf(accessionDateTime),
        testOrderIndex: tests.findIndex(test => test.testName === testName),
        result,
        abnormal,
        referredOut: false,
        uploadedFileName: null,
        accessionDateTime,
      })),
    },
  }
}
