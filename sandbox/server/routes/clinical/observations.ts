/*
 * Answers observations singly, by concept, as a flow sheet, or by their tie to another
 * observation. Most questions first narrow the encounters by the scope in the query and then pick
 * from their observations. A lookup by uuid goes the other way: it finds the encounter that holds
 * the observation, at whatever depth, and takes it from there.
 */
import type { Hospital } from '../../hospital/hospital'
import { withoutVoided } from '../../hospital/records/findings'
import {
  encountersIn,
  everyObservation,
  flowSheet,
  folded,
  inItsVisit,
  observationsOf,
  obsResource,
} from '../../hospital/records/recordSearch'
import { type Request, type Routes, represented } from '../../http/answers'
import { core, V1 } from '../../http/paths'

/** Ties an impression to its picture. */
type Relation = { readonly targetObs?: { readonly uuid: string } } | undefined

export const observationRoutes = (hospital: Hospital): Routes => {
  const scopeOf = (request: Request) => {
    const { patientUuid, visitUuid, encounterUuid, numberOfVisits, patientProgramUuid } = request.req.query()
    return {
      patientUuid,
      visitUuids: visitUuid ? [visitUuid] : [],
      encounterUuid,
      numberOfVisits: Number(numberOfVisits),
      patientProgramUuid,
    }
  }
  const holderOf = (uuid: string) =>
    hospital.encounters.holding(({ observations = [] }) =>
      everyObservation(observations).some(entry => entry.uuid === uuid),
    )
  // The observations are folded before the search, unlike in the obs route below, which reads them
  // as the encounter keeps them.
  const findObservation = (uuid: string) =>
    everyObservation(folded(holderOf(uuid)?.observations ?? [])).find(entry => entry.uuid === uuid)
  return {
    [`GET ${V1}/obs/:uuid`]: request => {
      const uuid = request.req.param('uuid') ?? ''
      const holder = holderOf(uuid)
      const found = everyObservation(holder?.observations ?? []).find(entry => entry.uuid === uuid)
      return holder && found && represented(request, { ...obsResource(found), encounter: inItsVisit(hospital, holder) })
    },
    [`GET ${core}/observations`]: request => {
      const { observationUuid, scope } = request.req.query()
      // A uuid settles the question alone; scope, concepts and the ignore list are then not looked
      // at.
      if (observationUuid) return findObservation(observationUuid)
      const ignored = request.req.queries('obsIgnoreList') ?? []
      const found = observationsOf(
        encountersIn(hospital, scopeOf(request)),
        request.req.queries('concept') ?? [],
        scope,
      )
      return found.filter(({ concept }) => !ignored.includes(String(concept.name)))
    },
    [`GET ${core}/observations/flowSheet`]: request => {
      const { conceptSet = '' } = request.req.query()
      // Groups are flattened together with their members and then cut down to the set itself, so
      // that a set nested in another form also becomes a row.
      const groups = everyObservation(observationsOf(encountersIn(hospital, scopeOf(request)), [conceptSet]))
      return flowSheet(
        groups.filter(({ concept }) => concept.name === conceptSet),
        request.req.queries('conceptNames') ?? [],
      )
    },
    [`POST ${core}/zanvikencountermodifier`]: async request => {
      // Nothing is worked out or stored: the client gets back what it sent, with an empty list for
      // what it left out.
      const { encounterModifierObservations = [], drugOrders = [] } = await request.req.json()
      return { encounterModifierObservations, drugOrders }
    },
    [`GET ${core}/obsrelationships`]: request => {
      const { targetObsUuid = '' } = request.req.query()
      const patientUuid = holderOf(targetObsUuid)?.patientUuid
      // The patient is the one whose encounter holds the target and overrides a patientUuid in the
      // query, hence its place after the spread. An unknown target gives an empty list.
      const encounters = patientUuid ? encountersIn(hospital, { ...scopeOf(request), patientUuid }) : []
      return encounters
        .flatMap(({ observations = [] }) => withoutVoided(observations))
        .filter(({ targetObsRelation }) => (targetObsRelation as Relation)?.targetObs?.uuid === targetObsUuid)
    },
  }
}
