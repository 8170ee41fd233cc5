/*
 * Opens, changes, ends and describes patients' visits. Most routes find their visit through named,
 * and changes are written back as whole records. A visit refers to its encounters by uuid, so the
 * start check, the summary and the custom representation first resolve these through encountersOf.
 */
import type { EncounterTransaction, VisitRecord } from '../../../../app/common/records/encounter'
import { clock, momentOf, serverDate } from '../../hospital/dates'
import type { Hospital } from '../../hospital/hospital'
import { withAdmissionStatus } from '../../hospital/records/admissionStatus'
import { encounterResource } from '../../hospital/records/recordSearch'
import { visitTypes } from '../../hospital/registry'
import { InvalidSubmission, listed, type Request, type Routes, represented } from '../../http/answers'
import { core, V1 } from '../../http/paths'

interface NewVisit {
  readonly patient: string
  readonly visitType: string
  readonly location?: string
  readonly startDatetime?: string
  readonly stopDatetime?: string
}

export const visitRoutes = (hospital: Hospital): Routes => {
  const { visits, encounters } = hospital
  // A uuid in the path wins over the visitUuid in the query, so routes of both shapes share this
  // lookup.
  const named = (request: Request): VisitRecord | undefined =>
    visits.find(request.req.param('uuid') ?? request.req.query('visitUuid') ?? '')
  // Ending sets the stop to the clock's present time, replacing any stop the visit had. An unknown
  // visit passes through as undefined, and nothing is written.
  const end = (visit: VisitRecord | undefined) =>
    visit && visits.write({ ...visit, stopDatetime: serverDate(clock.now()) })
  // References whose encounter is not found are dropped, so callers get only existing records.
  const encountersOf = (visit: VisitRecord) =>
    ((visit.encounters ?? []) as { uuid: string }[]).flatMap(({ uuid }) => encounters.find(uuid) ?? [])
  const refuseImpossibleStart = (visit: VisitRecord) => {
    const born = hospital.patients.find(String(visit.patient?.uuid))?.person.birthdate
    // A missing birth, stop or encounter date falls back to the start itself below and so can't
    // cause a refusal. Equal moments pass: with a start at 10, an encounter at 9 is refused and
    // one at 10 is accepted.
    const later = [visit.stopDatetime, ...encountersOf(visit).map(({ encounterDateTime }) => encounterDateTime)]
    const start = Number(momentOf(visit.startDatetime))
    if (start < Number(momentOf(born) ?? start) || later.some(date => start > Number(momentOf(date) ?? start)))
      throw new InvalidSubmission(
        'A visit starts after the birth, and before its encounters and its end',
        'startDatetime',
      )
  }
  /** The encounter of a kind that belongs to a visit, by which a stay in the hospital begins or ends. */
  const details = (visit: VisitRecord, type: string) => {
    // The first encounter of the type counts if there are several.
    const found = encountersOf(visit).find(entry => entry.encounterType === type)
    return found
      ? { uuid: found.encounterUuid, date: found.encounterDateTime, provider: found.providers?.[0]?.name, notes: null }
      : null
  }
  return {
    [`GET ${V1}/visit`]: request => {
      const { patient = '', includeInactive } = request.req.query()
      return listed(
        request,
        visits.of(patient).filter(({ stopDatetime }) => includeInactive !== 'false' || !stopDatetime),
      )
    },
    [`POST ${V1}/visit`]: async request => {
      const { patient, visitType, location, startDatetime, stopDatetime } = await request.req.json<NewVisit>()
      // A visit sent without a start begins now.
      const [start, stop] = [momentOf(startDatetime) ?? clock.now(), momentOf(stopDatetime)]
      return visits.open({ patientUuid: patient, type: visitType, locationUuid: location, start, stop })
    },
    [`GET ${V1}/visittype`]: request => listed(request, visitTypes),
    [`POST ${V1}/visit/:uuid`]: async request => {
      const visit = named(request)
      if (!visit) return undefined
      // Fields that were not sent keep their values. The uuid comes last so that a body with
      // another uuid can't redirect the change to a different visit.
      const changed = { ...visit, ...(await request.req.json<Partial<VisitRecord>>()), uuid: visit.uuid }
      // The check sees the merged visit, since a new start may clash with a stop or encounter that
      // was there before. It throws, so it must come before the write.
      refuseImpossibleStart(changed)
      return visits.write(changed)
    },
    [`GET ${V1}/visit/:uuid`]: request => {
      const visit = withAdmissionStatus(named(request), encounters)
      // A visit as it is kept only names its encounters.
      return request.req.query('v')?.startsWith('custom:')
        ? represented(request, visit && { ...visit, encounters: encountersOf(visit).map(encounterResource) })
        : visit
    },
    [`GET ${core}/visit/summary`]: request => {
      const visit = named(request)
      if (!visit) return undefined
      const { uuid, startDatetime, stopDatetime, visitType } = visit
      const admission = { admissionDetails: details(visit, 'ADMISSION'), dischargeDetails: details(visit, 'DISCHARGE') }
      return {
        uuid,
        startDateTime: startDatetime,
        stopDateTime: stopDatetime,
        visitType: (visitType as { display: string }).display,
        ...admission,
      }
    },
    [`POST ${core}/visit/endVisit`]: request => end(named(request)),
    [`POST ${core}/visit/endVisitAndCreateEncounter`]: async request => {
      const visit = named(request)
      if (!visit) return undefined
      const encounter = await request.req.json<EncounterTransaction>()
      const saved = hospital.saveEncounter({ ...encounter, visitUuid: visit.uuid }, request.get('user'))
      // The visit is looked up again because end writes the whole record: the copy read before
      // saving would undo any change that saveEncounter made to the visit.
      end(named(request))
      return saved
    },
  }
}
