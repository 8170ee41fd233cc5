/*
 * Saves, reads and deletes whole encounters. Saved and read ones leave through shown, which copies
 * the encounter without its voided parts, so the stored record keeps them.
 */
import type { EncounterTransaction } from '../../../app/common/records/encounter'
import { withoutVoided } from '../hospital/findings'
import type { Hospital } from '../hospital/hospital'
import type { Request, Routes } from '../http/answers'

const encounters = '/openmrs/ws/rest/v1/zanvikcore/zanvikencounter'

/** What is voided is shown only to those who ask for everything. */
const shown = (encounter: EncounterTransaction | undefined, includeAll = false) =>
  encounter && {
    ...encounter,
    observations: includeAll ? encounter.observations : withoutVoided(encounter.observations ?? []),
    zanvikDiagnoses: encounter.zanvikDiagnoses?.filter(({ voided }) => includeAll || !voided),
  }

export const encounterRoutes = (hospital: Hospital): Routes => ({
  // The answer is filtered as well, so a diagnosis voided by this very request is saved but
  // missing from the reply.
  [`POST ${encounters}`]: async request => shown(hospital.saveEncounter(await request.req.json<EncounterTransaction>(), request.get('user'))),
  [`GET ${encounters}/:uuid`]: request => shown(hospital.encounters.find(request.req.param('uuid') ?? ''), request.req.query('includeAll') === 'true'),
  [`DELETE ${encounters}/:uuid`]: (request: Request) => {
    const uuid = request.req.param('uuid') ?? ''
    // Looking first lets an unknown uuid be answered with undefined, not with a 204 that would
    // claim a deletion.
    if (!hospital.encounters.find(uuid)) return undefined
    hospital.encounters.delete(uuid)
    return request.body(null, 204)
  },
})
