/*
 * Serves patient records: prepared files holding many patients, one record by uuid, pictures, and
 * the creation and update of profiles. A device asks for the file names of a block and then
 * fetches them one by one, so the two file routes must agree on block name, numbering and file
 * size. patientRoutes merges those two routes with its own, and they read from the same hospital.
 */
import type { PatientProfile } from '../../../app/common/records/patient'
import type { Hospital } from '../hospital/hospital'
import { blocks } from '../hospital/places'
import { Refusal, type Routes, represented } from '../http/answers'
import { core, V1 } from '../http/paths'

/** Files of prepared patients, so that a new device need not ask for each. Their names hold the block and a number. */
function patientFiles({ filed, population, patients, log }: Hospital, size: number): Routes {
  // Built once, when the routes are made. A number whose village lies under no known block finds
  // no list and is left out. The lists ascend, so a file keeps the same people from one request to
  // the next.
  const numbersOf = new Map<string, number[]>(blocks.map(({ code }) => [code, []]))
  for (let number = 0; number < population.size; number++)
    numbersOf.get(population.villageAt(number).parent?.code ?? '')?.push(number)
  return {
    [`GET ${V1}/vellico/patientfiles`]: request => {
      const block = blocks.find(({ code }) => code === request.req.query('filter'))
      // Rounding up gives the last, partly filled file a name: 1001 numbers at a size of 500 make
      // 3 files. An unknown filter makes none.
      const count = Math.ceil((numbersOf.get(block?.code ?? '')?.length ?? 0) / size)
      return Array.from({ length: count }, (_, at) => `${block?.name}-${at + 1}.json`)
    },
    [`GET ${V1}/vellico/patient`]: request => {
      // The first group is greedy, so a block name may itself contain hyphens. A name that does
      // not match leaves both parts undefined and ends in the 404 below.
      const [, name, part] = /^(.*)-(\d+)\.json$/.exec(request.req.query('filename') ?? '') ?? []
      // Parts count from 1: at a size of 500, part 2 covers the indexes 500 to 999.
      const numbers = numbersOf
        .get(blocks.find(block => block.name === name)?.code ?? '')
        ?.slice((Number(part) - 1) * size, Number(part) * size)
      if (!numbers?.length) throw new Refusal(404, 'There is no such file')
      // They live in the village of the first of the invented people.
      const others = numbers.includes(0) ? filed : []
      return {
        patients: [...numbers.map(number => population.uuidAt(number)), ...others].map(uuid => patients.find(uuid)),
        lastReadEventUuid: log.uuidAt('patient', numbers.at(-1) ?? 0),
      }
    },
  }
}

export const patientRoutes = (hospital: Hospital, patientsPerFile = 500): Routes => ({
  ...patientFiles(hospital, patientsPerFile),
  [`GET ${V1}/patient/:uuid`]: request => represented(request, hospital.patients.find(request.req.param('uuid') ?? '')),
  [`GET ${V1}/patientImage`]: request => {
    const picture = hospital.patients.pictures.get(request.req.query('patientUuid') ?? '')
    return picture && request.body(new Uint8Array(picture), 200, { 'Content-Type': 'image/jpeg' })
  },
  [`POST ${core}/patientprofile/`]: async request => {
    const patient = hospital.register(await request.req.json<PatientProfile>())
    return { patient, relationships: hospital.relationships.of(patient.uuid) }
  },
  [`POST ${core}/patientprofile/:uuid`]: async request => {
    const patient = hospital.updatePatient(request.req.param('uuid') ?? '', await request.req.json<PatientProfile>())
    // Relationships are read after the update, and an update that yields no patient is passed on
    // as it is.
    return patient && { patient, relationships: hospital.relationships.of(patient.uuid) }
  },
})
