import type { Envelope } from '../../../records/common'
import type { ObservationRecord } from '../../../records/encounter'
import type { ObservationDomainService } from '../../domainServices'
import { emptyList } from '../../fixedAnswers'
import { ObservationQueries, type ObservationQuery } from '../../observationQueries'
import type { OfflineObservationsServiceStrategy } from './observationsServiceStrategy'

/**
 * The observations of a concept in a stored one, which may hold them on any level. Takes voided members out of what it
 * walks through.
 */
function ofConcept(observation: ObservationRecord, conceptName: string): ObservationRecord[] {
  const own = observation.concept.name === conceptName && !observation.voided ? [observation] : []
  const members = (observation.groupMembers ?? []).filter(({ voided }) => !voided)
  if (observation.groupMembers) Object.assign(observation, { groupMembers: members })
  return [
    ...own,
    ...members.flatMap(member => (member.concept.name === conceptName ? [member] : ofConcept(member, conceptName))),
  ]
}

/** A member that is not sent yet doesn't name its encounter. Outside of its group nothing else would tell. */
const withEncounter = (observation: ObservationRecord, { encounterUuid }: ObservationRecord): ObservationRecord =>
  observation.encounterUuid ? observation : { ...observation, encounterUuid }

export class ObservationsService extends ObservationQueries implements ObservationDomainService {
  constructor(private readonly services: { readonly observationsServiceStrategy: OfflineObservationsServiceStrategy }) {
    super()
  }

  private get local() {
    return this.services.observationsServiceStrategy
  }

  async find(asked: ObservationQuery): Promise<Envelope<ObservationRecord[]>> {
    const { patientUuid, visitUuid, scope, numberOfVisits, patientProgramUuid } = asked
    const { obsIgnoreList, filterObsWithOrders } = asked
    if (visitUuid && !asked.conceptNames?.length)
      return this.local.fetchObsForVisit({ patientUuid, visitUuid, obsIgnoreList })
    const filters = {
      ...(obsIgnoreList && { obsIgnoreList }),
      ...(typeof filterObsWithOrders === 'boolean' && { filterObsWithOrders }),
    }
    const range = visitUuid ? { visitUuid } : { numberOfVisits, patientProgramUuid }
    const query = { ...filters, ...range, patientUuid, scope }
    if (!asked.conceptNames?.length) return emptyList()
    const [concepts, visitUuids] = await Promise.all([
      this.local.conceptsOf(asked.conceptNames),
      this.local.visitsOf(asked),
    ])
    const { conceptNames, searched, unknown } = concepts
    // A value with its details must bear the name by which it is to be left out.
    const named = { ...concepts, conceptNames: [...conceptNames, ...(obsIgnoreList ?? [])] }
    const { data } = await this.local.fetch({ ...query, visitUuids, conceptNames: searched }, named)
    const found = conceptNames.flatMap(name =>
      data.flatMap(observation => ofConcept(observation, name).map(each => withEncounter(each, observation))),
    )
    // Of a concept that is not stored the device can't tell which groups hold it.
    return found.length || !unknown.length ? { data: found } : emptyList()
  }

  findFlowSheet() {
    return this.local.getObsInFlowSheet()
  }

  getByUuid = () => this.local.getByUuid()
  fetchForEncounter = () => this.local.fetchForEncounter()
  fetchForPatientProgram = () => this.local.fetchForPatientProgram()
  getObsRelationship = () => this.local.getObsRelationship()
}
