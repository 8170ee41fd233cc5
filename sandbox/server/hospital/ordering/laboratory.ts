/*
 * Makes the laboratory results of a patient, stored or invented, and lays them out as a table.
 * Invented samples take the same way as given ones: `accessionOf` turns results by test name into
 * lines, and `lineOf` fills in what the dictionary knows of each test. Lines stored for a patient
 * take the place of the invented ones.
 */
import { core } from '../../http/paths'
import { day, serverDate } from '../dates'
import { conceptNamed } from '../dictionary'
import type { Population, Villager } from '../people/population'
import { Dice, uuidOf } from '../seed'

export const labResultsAddress = (patientUuid: string): string => `${core}/labOrderResults?patientUuid=${patientUuid}`
export const wasTested = (number: number): boolean => number % 9 === 0

const panels = {
  'Complete Blood Count': ['Haemoglobin', 'White Cell Count', 'Platelet Count'],
  'Kidney Function': ['Creatinine', 'Urea'],
} as const
const single = ['Malaria Rapid Test', 'Blood Sugar Fasting'] as const

/**
 * Numeric tests have limits, the others a choice of `answers`; `hiNormal` decides which kind it
 * is.
 */
type Test = { lowNormal?: number; hiNormal?: number; units?: string; answers: { display: string }[] }
const testNamed = (name: string) => conceptNamed(name) as unknown as Test

/**
 * The accession's identifier comes from the time alone, so lines made with the same `when` share
 * it. A result is compared as a number if the test has an upper limit, with a missing lower one
 * counting as 0; otherwise only 'Positive' is abnormal.
 */
function lineOf(testName: string, result: string, when: Date) {
  const { lowNormal = null, hiNormal = null, units = null } = testNamed(testName)
  // A test in no panel falls through to the empty array, which leaves `panelName` undefined and
  // both panel fields out.
  const [panelName] = Object.entries(panels).find(([, tests]) => (tests as readonly string[]).includes(testName)) ?? []
  return {
    accessionUuid: uuidOf('accession', when.getTime()),
    accessionDateTime: serverDate(when),
    testName,
    testUuid: conceptNamed(testName).uuid,
    ...(panelName ? { panelName, panelUuid: conceptNamed(panelName).uuid } : {}),
    result,
    abnormal: hiNormal ? Number(result) < Number(lowNormal) || Number(result) > hiNormal : result === 'Positive',
    minNormal: lowNormal,
    maxNormal: hiNormal,
    testUnitOfMeasurement: units,
    referredOut: false,
    uploadedFileName: null as string | null,
    notes: null as string | null,
    provider: 'Laboratory',
    accessionNotes: [] as { text: string; providerName: string }[],
  }
}

/**
 * Taken from what `lineOf` returns: its casts on null and on the empty list let other lines carry
 * a file name, notes or comments there.
 */
export type LabLine = ReturnType<typeof lineOf>

/** The lines of one sample. */
export function accessionOf(
  when: Date,
  results: Readonly<Record<string, number | string | Partial<LabLine>>>,
  note?: string,
): LabLine[] {
  const accessionNotes = note ? [{ text: note, providerName: 'Laboratory' }] : []
  return Object.entries(results).map(([testName, given]) => {
    // A bare 13.5 becomes the result '13.5'; an object can set any field of the line. It is spread
    // last, so its own `abnormal` or `accessionNotes` win over the derived ones.
    const told = typeof given === 'object' ? given : { result: String(given) }
    return { ...lineOf(testName, told.result ?? '', when), accessionNotes, ...told }
  })
}

/**
 * For limits of 12 and 16, a draw of 120 gives 12 + 4 × 1.2 = 16.8, above normal.
 */
export function inventedResult(testName: string, dice: Dice): number | string {
  const { lowNormal = 0, hiNormal, answers } = testNamed(testName)
  if (!hiNormal) return dice.pick(answers).display
  return Number((lowNormal + (hiNormal - lowNormal) * (dice.number(-30, 130) / 100)).toPrecision(3))
}

function inventedAccession(person: Villager, at: number): LabLine[] {
  const dice = new Dice('accession', `${person.number}/${at}`)
  const resultsOf = (tests: readonly string[]) => tests.map(test => [test, inventedResult(test, dice)])
  // The chance for a panel is drawn before its tests, and the single tests come last, all from the
  // same `dice`: another order would hand the draws to other tests.
  const ofPanels = Object.values(panels).flatMap(tests => (dice.chance(0.7) ? resultsOf(tests) : []))
  const when = new Date(person.registered.getTime() + at * 9 * day + 3_600_000)
  return accessionOf(when, Object.fromEntries([...ofPanels, ...resultsOf(single)]))
}

interface Laboratory {
  readonly population: Population
  readonly labResults: ReadonlyMap<string, readonly LabLine[]>
}

/**
 * An empty stored list also counts, and means no results: only a patient without an entry gets
 * invented ones. Somebody outside the population can have stored lines, but never invented ones.
 */
export function labLinesOf({ population, labResults }: Laboratory, patientUuid: string): readonly LabLine[] {
  const person = population.find(patientUuid)
  return (
    labResults.get(patientUuid) ??
    (person && wasTested(person.number) ? [0, 1].flatMap(at => inventedAccession(person, at)) : [])
  )
}

/** Results line by line, and as a table of dates against tests. */
export function labResults(results: readonly LabLine[]) {
  const dates = [...new Set(results.map(({ accessionDateTime }) => accessionDateTime))]
  // One column for each test name, placed by its first line and described by its last. The values
  // below find their column by that name.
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
      values: results.map(({ accessionDateTime, testName, result, abnormal, referredOut, uploadedFileName }) => ({
        dateIndex: dates.indexOf(accessionDateTime),
        testOrderIndex: tests.findIndex(test => test.testName === testName),
        result,
        abnormal,
        referredOut,
        uploadedFileName,
        accessionDateTime,
      })),
    },
  }
}
