/*
 * Provides the pieces of a clinical record and the chart that files them for one patient. The
 * small functions only build objects, while the chart registers its patient on construction and
 * then adds visits, encounters and laboratory results. Encounters go through the hospital's own
 * saving in the doctor's name, so they need a visit opened first. All times derive from one moment
 * taken when the chart is made.
 */
import type {
  DrugOrderRecord,
  EncounterTransaction,
  ObservationRecord,
  VisitRecord,
} from '../../../../app/common/records/encounter'
import { backAt, day, serverDate } from '../dates'
import { conceptNamed, conceptUuid } from '../dictionary'
import type { Hospital } from '../hospital'
import { locationNamed } from '../locations'
import { accessionOf, type LabLine, labResultsAddress } from '../ordering/laboratory'
import { patientRecord } from '../people/patientRecord'
import type { Villager } from '../people/population'
import { uuidOf } from '../seed'

export const conceptOf = (name: string) => ({ uuid: conceptUuid(name), name })

/** A value, or with a list a group. */
export const obs = (name: string, value: unknown, more: object = {}): ObservationRecord => ({
  concept: conceptOf(name),
  ...(Array.isArray(value) ? { groupMembers: value } : { value }),
  ...more,
})

/**
 * The answer is itself a concept, so the value is an object and not the answer's name.
 */
export const chosen = (name: string, answer: string, more?: object) => obs(name, conceptOf(answer), more)

/** A number with the mark that tells whether it is outside its range. */
function measured(name: string, value: number): ObservationRecord {
  // The limits themselves still count as normal. The names are put together, so "Pulse" also needs
  // "Pulse Data" and "Pulse Abnormal" in the dictionary.
  const { lowNormal, hiNormal } = conceptNamed(name)
  return obs(`${name} Data`, [
    obs(name, value),
    obs(`${name} Abnormal`, value < Number(lowNormal) || value > Number(hiNormal)),
  ])
}

/**
 * Pain is recorded as 0 when it is not given, not left out.
 */
export const vitals = (pulse: number, temperature: number, systolic: number, diastolic: number, pain = 0) =>
  obs('Vitals', [
    measured('Pulse', pulse),
    measured('Temperature', temperature),
    obs('Blood Pressure', [measured('Systolic', systolic), measured('Diastolic', diastolic)]),
    obs('Pain Score', pain),
  ])

export const diagnosis = (name: string, order: string, certainty: string, more: object = {}) => ({
  codedAnswer: conceptOf(name),
  order,
  certainty,
  ...more,
})

interface Dosing {
  readonly dose?: number
  readonly units?: string
  readonly route?: string
  readonly timesADay?: 1 | 2 | 3
  readonly note?: string
}

/**
 * The quantity is rounded up to whole units: half a tablet once a day for 5 days is 2.5 and gives
 * 3. The instructions are a JSON text within the record, and a missing note simply drops out of
 * it.
 */
export function drug(name: string, days: number, dosing: Dosing = {}): DrugOrderRecord {
  const { dose = 1, units = 'Tablet(s)', route = 'Oral', timesADay = 1, note } = dosing
  return {
    drug: { uuid: uuidOf('drug', name), name },
    duration: days,
    durationUnits: 'Day(s)',
    dosingInstructions: {
      dose,
      doseUnits: units,
      route,
      frequency: ['Once a day', 'Twice a day', 'Thrice a day'][timesADay - 1],
      asNeeded: false,
      quantity: Math.ceil(dose * timesADay * days),
      quantityUnits: units,
      administrationInstructions: JSON.stringify({ instructions: 'After meals', additionalInstructions: note }),
    },
  }
}

export type Person = Pick<Villager, 'givenName' | 'familyName' | 'gender' | 'identifier'> & {
  readonly ageInDays: number
}

/**
 * Depends on the identifier alone, so a patient's uuid is known before any chart exists.
 */
export const uuidOfCase = ({ identifier }: Pick<Person, 'identifier'>) => uuidOf('case', identifier)

/** Writes one patient's past into the hospital, as its doctor would have. Days count back from now. */
export class Chart {
  readonly patientUuid: string
  /** On a half minute, so that no course ends at midnight: the server takes that for the end of the whole day. */
  private readonly now = new Date().setSeconds(-30, 0)
  private readonly locationUuid = locationNamed('OPD')?.uuid

  constructor(
    readonly hospital: Hospital,
    { ageInDays, ...person }: Person,
  ) {
    this.patientUuid = uuidOfCase(person)
    // The number is what follows the three letters: "ZAN100001" gives 100001.
    const own = { uuid: this.patientUuid, number: Number(person.identifier.slice(3)), middleName: '' }
    // Nobody is registered before birth: a child of 735 days is registered on the day of birth,
    // anyone older than 900 days 900 days ago.
    const dates = {
      birthdate: serverDate(this.at(ageInDays)).slice(0, 10),
      registered: this.at(Math.min(ageInDays, 900)),
    }
    // The first villager fills in whatever the person does not state. Later spreads win, so that
    // villager's own uuid and number must come before these.
    hospital.changePatient(patientRecord({ ...hospital.population.at(0), ...person, ...own, ...dates }))
    hospital.filed.push(this.patientUuid)
  }

  /** Some hours earlier in the day than now, so that nothing lies in the future. */
  at(daysAgo: number, minutesLater = 0): Date {
    // at(0) is two hours ago and at(4, 30) four days and 90 minutes ago. On day 0, more than 120
    // minutes would lead into the future.
    return new Date(this.now - daysAgo * day - (120 - minutesLater) * 60_000)
  }

  /** Without an end it is still going on. */
  visit(type: string, daysAgo: number, endedDaysAgo?: number): VisitRecord {
    const { patientUuid } = this
    const locationUuid = locationNamed('District Hospital')?.uuid
    const visit = this.hospital.visits.open({ patientUuid, type, locationUuid, start: this.at(daysAgo) })
    // A visit that ends on the day it began lasts 110 minutes, and one that ends today is over ten
    // minutes before the chart's present.
    const stopDatetime = endedDaysAgo === undefined ? null : serverDate(this.at(endedDaysAgo, 110))
    return this.hospital.visits.write({ ...visit, stopDatetime })
  }

  record(visit: VisitRecord, when: Date, content: Partial<EncounterTransaction>): EncounterTransaction {
    const { hospital, patientUuid, locationUuid } = this
    const doctor = hospital.accounts.find(({ username }) => username === 'doctor')
    const about = {
      encounterUuid: '',
      patientUuid,
      locationUuid,
      visitUuid: visit.uuid,
      encounterDateTime: serverDate(when),
    }
    // The encounter's date and the moment given to backAt are the same. The content is spread last
    // and may replace any of the fields above.
    const saved = doctor && backAt(when, () => hospital.saveEncounter({ ...about, ...content }, doctor))
    // Also reached when the saving answers nothing.
    if (!saved) throw new Error('The hospital has no doctor')
    return saved
  }

  /** A visit of one consultation. */
  consultation(daysAgo: number, content: Partial<EncounterTransaction>): EncounterTransaction {
    return this.record(this.visit('OPD', daysAgo, daysAgo), this.at(daysAgo), content)
  }

  /** One sample: the result of each test by its name, or all that there is to say of it. */
  tested(when: Date, results: Readonly<Record<string, number | string | Partial<LabLine>>>, notes?: string): void {
    const { hospital, patientUuid } = this
    const earlier = hospital.labResults.get(patientUuid)
    // Samples are added behind the earlier ones, so callers give them in order of time.
    hospital.labResults.set(patientUuid, [...(earlier ?? []), ...accessionOf(when, results, notes)])
    // The log entry names only the patient's address, which is the same for every sample, so the
    // first sample alone writes it.
    if (earlier) return
    const area = hospital.population.villageAt(0).parent?.code
    hospital.log.append('encounter', { category: 'LabOrderResults', object: labResultsAddress(patientUuid), area })
  }
}
