/*
 * Answers a patient's observations from the device's store, in one of two ways. With a visit and
 * no concept names, the store's answer for that visit is returned as it is. Otherwise each name is
 * looked up on its own: the hierarchy above it is read first, the stored observations of those
 * concepts are fetched, and the wanted ones are picked out of the groups.
 */
import type { Envelope } from '../../records/common'
import type { ObservationRecord } from '../../records/encounter'
import type { ObservationDomainService } from '../domainServices'
import type { ObservationQuery, OfflineObservationsServiceStrategy } from './observationsServiceStrategy'

/**
 * The observations of a concept in a stored one, which may hold them on any level. Takes voided members out of what it
 * walks through.
 */
function ofConcept(observation: ObservationRecord, conceptName: string): ObservationRecord[] {
  const own = observation.concept.name === conceptName && !observation.voided ? [observation] : []
  const members = (observation.groupMembers ?? []).filter(({ voided }) => !voided)
  // Changes the record itself, not a copy, so a group that is returned whole no longer shows its
  // voided members. A record without `groupMembers` doesn't get an empty list.
  if (observation.groupMembers) Object.assign(observation, { groupMembers: members })
  return [
    ...own,
    ...members.flatMap(member => (member.concept.name === conceptName ? [member] : ofConcept(member, conceptName))),
  ]
}

export class ObservationsService implements ObservationDomainService {
  constructor(
    private readonly services: { readonly observationsServiceStrategy: OfflineObservationsServiceStrategy },
  ) {}

  private get local() {
    return this.services.observationsServiceStrategy
  }

  async fetch(
    patientUuid: string,
    conceptNames?: readonly string[] | null,
    scope?: string | null,
    numberOfVisits?: number | null,
    visitUuid?: string | null,
    obsIgnoreList?: readonly string[] | null,
    filterObsWithOrders?: boolean | null,
    patientProgramUuid?: string | null,
  ): Promise<Envelope<ObservationRecord[]>> {
    if (visitUuid && !conceptNames?.length) return this.local.fetchObsForVisit({ visitUuid })
    // A null or missing value leaves its key out of the query, whereas `false` and an empty list
    // are passed on.
    const filters = {
      ...(obsIgnoreList && { obsIgnoreList }),
      ...(typeof filterObsWithOrders === 'boolean' && { filterObsWithOrders }),
    }
    // A visit takes the place of the number of visits and the program in the query.
    const range = visitUuid ? { visitUuid } : { numberOfVisits, patientProgramUuid }
    const query = { ...filters, ...range, patientUuid, scope }
    // The answers keep the order of the names, and one failed lookup fails them all.
    const found = await Promise.all((conceptNames ?? []).map(name => this.ofName(name, numberOfVisits, query)))
    return { data: found.flat() }
  }

  /**
   * A concept may be stored only inside a group of one that holds it. One that the device's dictionary lacks is found
   * where it stands alone.
   */
  private async ofName(
    name: string,
    numberOfVisits: number | null | undefined,
    query: ObservationQuery,
  ): Promise<ObservationRecord[]> {
    const { data: hierarchy } = await this.local.getAllParentsInHierarchy(name)
    const conceptNames = hierarchy.length ? hierarchy : [name]
    const { data } = await this.local.fetch(query.patientUuid, numberOfVisits, { ...query, conceptNames })
    // Given a stored 'Vitals' that holds 'Pulse' and 'Weight', the name 'Pulse' yields just the
    // member 'Pulse'.
    return data.flatMap(observation => ofConcept(observation, name))
  }

  getByUuid = () => this.local.getByUuid()
  fetchForEncounter = () => this.local.fetchForEncounter()
  fetchForPatientProgram = () => this.local.fetchForPatientProgram()
  getObsRelationship = () => this.local.getObsRelationship()
  getObsInFlowSheet = () => this.local.getObsInFlowSheet()
}
