/*
 * Saves, finds, shows and deletes encounters. A save is checked against the stored encounter of
 * the same uuid, handed to the hospital, and answered with what the hospital made of it. Answers
 * to the clinical client pass through one filter that decides which voided parts are visible,
 * while the plain encounter resources are wrapped in their visit instead.
 */
import type { EncounterTransaction, ObservationRecord } from '../../../../app/common/records/encounter'
import { clock, momentOf } from '../../hospital/dates'
import type { Hospital } from '../../hospital/hospital'
import { withoutVoided, withoutVoidedNotes } from '../../hospital/records/findings'
import { encountersIn, inItsVisit } from '../../hospital/records/recordSearch'
import { listed, type Request, type Routes, represented } from '../../http/answers'
import { core, V1 } from '../../http/paths'

const encounters = `${core}/zanvikencounter`

/** What is voided is shown only to those who ask for everything, and the voided notes of a disposition to nobody. */
function shownBy({ habits }: Hospital) {
  // This concerns the members of a group when everything is asked for. Their voided entries are
  // shown only if the hospital has that habit, even though voided observations at the top are
  // shown regardless.
  const withMembers = ({ groupMembers = [], ...observation }: ObservationRecord) => ({
    ...observation,
    groupMembers: habits.answersVoidedMembers ? groupMembers : withoutVoided(groupMembers),
  })
  // An undefined encounter passes through as it is, so callers can hand over the result of a
  // lookup without testing it. Voided diagnoses need both includeAll and the habit to be shown.
  return (encounter: EncounterTransaction | undefined, includeAll = false) =>
    encounter && {
      ...encounter,
      observations: includeAll ? encounter.observations?.map(withMembers) : withoutVoided(encounter.observations ?? []),
      disposition: encounter.disposition?.voided ? null : withoutVoidedNotes(encounter.disposition),
      zanvikDiagnoses: encounter.zanvikDiagnoses?.filter(
        ({ voided }) => !voided || (includeAll && habits.answersVoidedMembers),
      ),
    }
}

/** What the online client asks for when it looks for the encounter that is being written. */
interface Search {
  readonly visitUuids?: readonly string[]
  readonly patientUuid?: string
  readonly providerUuids?: readonly string[]
  readonly encounterTypeUuids?: readonly string[]
  readonly patientProgramUuid?: string
  readonly encounterDateTimeFrom?: string
  readonly encounterDateTimeTo?: string
  readonly includeAll?: boolean
}

/**
 * Stands in for an encounter when none is in hand, so that the client finds empty lists where it
 * would otherwise find nothing.
 */
const nothing = {
  observations: [],
  zanvikDiagnoses: [],
  orders: [],
  drugOrders: [],
  providers: [],
  accessionNotes: [],
  context: {},
  extensions: {},
}

/** The encounter that somebody has in hand: within the given time, or begun in the last session. */
function inHand(hospital: Hospital, { patientUuid = '', providerUuids, encounterTypeUuids, ...search }: Search) {
  // The session length is set in minutes and turned into milliseconds: 30 would become 1,800,000.
  // It counts back from now and matters when the search gives no start of its own.
  const session = Number(hospital.properties['zanvik.encountersession.duration']) * 60_000
  const from = momentOf(search.encounterDateTimeFrom) ?? new Date(Number(clock.now()) - session)
  const to = momentOf(search.encounterDateTimeTo) ?? clock.now()
  return hospital.encounters
    .of(patientUuid)
    .find(({ encounterDateTime, encounterTypeUuid, providers = [], context }) => {
      const at = Number(momentOf(encounterDateTime))
      const isTheirs = !providerUuids?.length || providers.some(({ uuid }) => providerUuids.includes(uuid))
      // Empty lists of providers or types let every encounter through, but the program is compared
      // strictly. A search without a program finds just an encounter without one, so that work
      // inside a program is not mixed with work outside it.
      return (
        isTheirs &&
        (context?.patientProgramUuid ?? null) === (search.patientProgramUuid ?? null) &&
        (!encounterTypeUuids?.length || encounterTypeUuids.includes(encounterTypeUuid ?? '')) &&
        Number(from) <= at &&
        at <= Number(to)
      )
    })
}

export const encounterRoutes = (hospital: Hospital): Routes => {
  const shown = shownBy(hospital)
  // The check comes before the save, so that an encounter it throws on is never stored. Discharge
  // goes the same way as an ordinary save.
  const save = async (request: Request) => {
    const encounter = await request.req.json<EncounterTransaction>()
    hospital.visits.check(encounter, hospital.encounters.find(encounter.encounterUuid))
    return shown(hospital.saveEncounter(encounter, request.get('user')))
  }
  return {
    [`POST ${encounters}`]: save,
    [`POST ${core}/discharge`]: save,
    [`POST ${encounters}/find`]: async request => {
      const search = await request.req.json<Search>()
      // The presence of visitUuids decides what is meant: with it, the encounters in that scope
      // are listed; without it, the single one in hand is sought.
      if (search.visitUuids) return encountersIn(hospital, search).map(encounter => shown(encounter, search.includeAll))
      // The null encounterUuid tells the client that there is no encounter to continue.
      return (
        shown(inHand(hospital, search), search.includeAll) ?? {
          ...nothing,
          encounterUuid: null,
          patientUuid: search.patientUuid,
        }
      )
    },
    'GET /openmrs/ws/rest/emrapi/encounter': request => {
      // Only the first ten characters of the date count, so 2024-03-05T08:30 selects the same
      // encounters as 2024-03-05. Without a date the whole visit is answered.
      const { visitUuid = '', encounterDate = '' } = request.req.query()
      const ofVisit = encountersIn(hospital, { visitUuids: [visitUuid] })
      return ofVisit
        .filter(({ encounterDateTime }) => String(encounterDateTime).startsWith(encounterDate.slice(0, 10)))
        .map(encounter => shown(encounter))
    },
    [`GET ${V1}/encounter`]: request => {
      const { patient = '', encounterType } = request.req.query()
      const found = hospital.encounters
        .of(patient)
        .filter(entry => !encounterType || entry.encounterTypeUuid === encounterType)
      return listed(
        request,
        found.map(entry => inItsVisit(hospital, entry)),
      )
    },
    [`GET ${V1}/encounter/:uuid`]: request => {
      const encounter = hospital.encounters.find(request.req.param('uuid') ?? '')
      return encounter && represented(request, inItsVisit(hospital, encounter))
    },
    [`GET ${encounters}/:uuid`]: request =>
      shown(hospital.encounters.find(request.req.param('uuid') ?? ''), request.req.query('includeAll') === 'true'),
    [`DELETE ${encounters}/:uuid`]: request => {
      const uuid = request.req.param('uuid') ?? ''
      // An unknown uuid ends here with undefined, which keeps it apart from a deletion that took
      // place and is answered with 204 and no body.
      if (!hospital.encounters.find(uuid)) return undefined
      hospital.encounters.delete(uuid)
      return request.body(null, 204)
    },
  }
}
