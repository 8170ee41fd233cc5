import type {
  DiagnosisRecord,
  DrugOrderRecord,
  EncounterTransaction,
  ObservationRecord,
  VisitRecord,
} from '../../../../app/common/records/encounter'
import { newAccounts, providerInEncounter } from '../accounts'
import { day, serverDate } from '../dates'
import { conceptUuid } from '../dictionary'
import { diagnosisNames } from '../dictionary/consultation'
import { medicines } from '../dictionary/medicines'
import { locationNamed } from '../locations'
import { drugRecord } from '../ordering/pharmacy'
import type { Population, Villager } from '../people/population'
import { encounterTypes, visitTypes } from '../registry'
import { Dice, uuidOf } from '../seed'
import { type Circumstances, conceptInEncounter, observationRecord } from './observationRecord'

const doctor = newAccounts().find(({ username }) => username === 'doctor')
const opd = locationNamed('OPD')

/** Every third person came once, every ninth twice. */
const visitsOf = (number: number): number => (number % 9 === 0 ? 2 : number % 3 === 0 ? 1 : 0)
export const pastEncounterUuid = (number: number, visit: number): string => uuidOf('encounter', `${number}/${visit}`)
export const pastVisitUuid = (number: number, visit: number): string => uuidOf('visit', `${number}/${visit}`)

type UuidOf = (number: number, visit: number) => string

/** Finds the past records of everybody by their identifiers, without making them. */
export class PastRecords {
  private readonly places = new Map<string, [number: number, visit: number]>()

  constructor(
    population: Population,
    private readonly uuidOf: UuidOf,
  ) {
    for (let number = 0; number < population.size; number++) {
      for (let visit = 0; visit < visitsOf(number); visit++) this.places.set(uuidOf(number, visit), [number, visit])
    }
  }

  get uuids(): Iterable<string> {
    return this.places.keys()
  }

  find = (uuid: string) => this.places.get(uuid)

  of(number: number | undefined): string[] {
    return number === undefined
      ? []
      : Array.from({ length: visitsOf(number) }, (_, visit) => this.uuidOf(number, visit))
  }
}

const startOf = (person: Villager, visit: number): Date =>
  new Date(person.registered.getTime() + visit * 9 * day + 20 * 60_000)

function vitals(key: string, dice: Dice, about: Circumstances): ObservationRecord {
  const single = (name: string, value: unknown) =>
    observationRecord(uuidOf(`observation ${name}`, key), name, value, about)
  const group = (name: string, members: ObservationRecord[]) =>
    observationRecord(uuidOf(`observation ${name}`, key), name, null, about, members)
  const withAbnormal = (name: string, value: number, isAbnormal: boolean) =>
    group(`${name} Data`, [single(name, value), single(`${name} Abnormal`, isAbnormal)])
  const [pulse, temperature, systolic, diastolic] = [
    dice.number(58, 112),
    dice.number(360, 391) / 10,
    dice.number(95, 168),
    dice.number(58, 102),
  ]
  return group('Vitals', [
    withAbnormal('Pulse', pulse, pulse > 100 || pulse < 60),
    withAbnormal('Temperature', temperature, temperature > 37.5),
    group('Blood Pressure', [
      withAbnormal('Systolic', systolic, systolic > 140),
      withAbnormal('Diastolic', diastolic, diastolic > 90 || diastolic < 60),
    ]),
    single('Respiratory Rate', dice.number(12, 24)),
  ])
}

function diagnosis(key: string, dice: Dice, about: Circumstances): DiagnosisRecord {
  const codedAnswer = conceptInEncounter(conceptUuid(dice.pick(diagnosisNames)))
  const existingObs = uuidOf('diagnosis', key)
  const certainty = dice.pick(['CONFIRMED', 'PRESUMED'])
  const open = { freeTextAnswer: null, comments: null, diagnosisStatusConcept: null, voided: false, revised: false }
  return {
    ...about,
    ...open,
    order: 'PRIMARY',
    certainty,
    codedAnswer,
    existingObs,
    diagnosisDateTime: about.encounterDateTime,
  }
}

function prescription(key: string, dice: Dice, start: Date, about: Circumstances): DrugOrderRecord {
  const duration = dice.number(3, 10)
  const instructions = {
    dose: 1,
    doseUnits: 'Tablet(s)',
    route: 'Oral',
    frequency: 'Twice a day',
    asNeeded: false,
    numberOfRefills: 0,
  }
  const administrationInstructions = '{"instructions":"After meals"}'
  return drugRecord(
    uuidOf('drug order', key),
    {
      drug: { uuid: uuidOf('drug', dice.pick(medicines.filter(({ form }) => form === 'Tablet')).name) },
      dosingInstructions: {
        ...instructions,
        quantity: duration * 2,
        quantityUnits: 'Tablet(s)',
        administrationInstructions,
      },
      duration,
      durationUnits: 'Day(s)',
    },
    start,
    about,
  )
}

/** What was written down at one of somebody's visits before the server started. */
export function pastEncounter(person: Villager, visit: number): EncounterTransaction {
  const key = `${person.number}/${visit}`
  const dice = new Dice('visit', key)
  const start = startOf(person, visit)
  const about = {
    encounterUuid: pastEncounterUuid(person.number, visit),
    encounterDateTime: serverDate(start),
    providers: doctor ? [providerInEncounter(doctor)] : [],
    creatorName: doctor?.name,
  }
  const type = encounterTypes[0]
  const note = observationRecord(
    uuidOf('note', key),
    'Consultation Note',
    dice.pick(['Review in a week.', 'Advised rest and fluids.', 'Explained the medicine.']),
    about,
  )
  return {
    ...about,
    patientUuid: person.uuid,
    visitUuid: pastVisitUuid(person.number, visit),
    visitType: 'OPD',
    visitTypeUuid: visitTypes[0]?.uuid,
    encounterType: type?.name,
    encounterTypeUuid: type?.uuid,
    locationUuid: opd?.uuid,
    locationName: opd?.name,
    observations: [vitals(key, dice, about), note],
    zanvikDiagnoses: [diagnosis(key, dice, about)],
    drugOrders: [prescription(key, dice, start, about)],
    orders: [],
    disposition: null,
    accessionNotes: [],
    context: {},
    extensions: {},
  }
}

export function pastVisit(person: Villager, visit: number): VisitRecord {
  const start = startOf(person, visit)
  const encounter = {
    uuid: pastEncounterUuid(person.number, visit),
    display: `Consultation ${serverDate(start).slice(0, 10)}`,
  }
  return {
    uuid: pastVisitUuid(person.number, visit),
    visitId: person.number * 10 + visit,
    display: `OPD @ OPD - ${serverDate(start).slice(0, 10)}`,
    patient: { uuid: person.uuid, display: `${person.identifier} - ${person.givenName} ${person.familyName}`.trim() },
    visitType: visitTypes[0],
    location: { uuid: opd?.visitLocation, display: 'District Hospital' },
    startDatetime: serverDate(start),
    stopDatetime: serverDate(start.getTime() + 3 * 60 * 60_000),
    encounters: [encounter],
    attributes: [],
    voided: false,
  }
}
