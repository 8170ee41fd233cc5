import { answerOf } from '../../../domain/conceptDetails'
import { everyObservation, isOneField } from '../../../domain/merge/observations/observationContent'
import { ObservationMapper } from '../../../domain/observationMapper'
import type { StoredObservation } from '../../../offline/store/localStore'
import { type StoreChoice, storeOf } from '../../../offline/store/storeOf'
import type { Envelope } from '../../../records/common'
import type { ObservationRecord } from '../../../records/encounter'
import type { VisitDomainService } from '../../domainServices'
import { emptyResults } from '../../fixedAnswers'
import { type CountedVisit, countedVisits } from '../countedVisits'
import { placesInTemplates } from '../storedConcepts'

interface AskedVisits {
  readonly patientUuid: string
  readonly visitUuid?: string | null
  readonly numberOfVisits?: number | null
}

interface ObservationQuery extends AskedVisits {
  readonly conceptNames: readonly string[]
  readonly visitUuids: readonly string[]
  readonly [field: string]: unknown
}

interface OfVisit {
  readonly patientUuid: string
  readonly visitUuid: string
  readonly obsIgnoreList?: readonly string[] | null
}

const unsentOf = ({ encounters }: CountedVisit) => encounters.filter(({ visitUuid }) => !visitUuid)

type Answer = Envelope<ObservationRecord[]>

interface Asked {
  readonly conceptNames: readonly string[]
  /** As far as they are stored, by name. */
  readonly uuids: Readonly<Record<string, string>>
}

/** The observations that are kept on the device, with their details folded into the values that are shown. */
export class OfflineObservationsServiceStrategy {
  private readonly mapper = new ObservationMapper()

  constructor(private readonly services: StoreChoice & { readonly visitService: Pick<VisitDomainService, 'search'> }) {}

  /** The concepts by the names that the store has for them, and with all sets that may hold their values. */
  async conceptsOf(asked: readonly string[]) {
    const store = storeOf(this.services)
    const stored = await store.getWithSets(asked)
    const places = await placesInTemplates(store, stored.unknown)
    if (!places.size) return { ...stored, conceptNames: [...new Set(asked)] }
    // A name may be given twice, in other capitals.
    const conceptNames = [...new Set(asked.map(name => places.get(name)?.concept.name.name ?? name))]
    const sets = [...places.values()].flatMap(place => place.sets)
    return {
      ...(await store.getWithSets([...conceptNames, ...sets])),
      conceptNames,
      unknown: stored.unknown.filter(name => !places.has(name)),
    }
  }

  /** The names from a concept up through the first set that holds each. */
  async getAllParentsInHierarchy(conceptName: string): Promise<Envelope<readonly string[]>> {
    return { data: (await storeOf(this.services).getAllParentsInHierarchy(conceptName)) ?? [] }
  }

  /** The visits that an observation may be of. */
  async visitsOf({ patientUuid, visitUuid, numberOfVisits }: AskedVisits): Promise<readonly string[]> {
    if (visitUuid) return [visitUuid]
    const visits = await storeOf(this.services).getVisitsByPatientUuid(patientUuid, numberOfVisits || null)
    return visits.map(({ uuid }) => uuid)
  }

  /** The query names the sets as well that may hold the concepts asked for. */
  async fetch(query: ObservationQuery, asked: Asked): Promise<Answer> {
    const { patientUuid, visitUuid } = query
    const rows = await storeOf(this.services).getObservationsFor(query)
    if (!visitUuid) return this.folded(rows, asked)
    const others = await this.unsentOutside(visitUuid, patientUuid)
    return this.folded(
      rows.filter(({ observation }) => !others.has(observation.encounterUuid)),
      asked,
    )
  }

  /** The store adds to every visit what has none yet. Today's findings are not those of last month's visit. */
  private async unsentOutside(visitUuid: string, patientUuid: string): Promise<ReadonlySet<unknown>> {
    const visits = await this.countedVisits(patientUuid)
    const others = visits.filter(({ uuid }) => uuid !== visitUuid)
    return new Set(others.flatMap(unsentOf).map(({ encounterUuid }) => encounterUuid))
  }

  /** The store doesn't add to a visit what is not sent yet. */
  async fetchObsForVisit({ patientUuid, visitUuid, obsIgnoreList }: OfVisit): Promise<Answer> {
    const store = storeOf(this.services)
    const rows = await store.getObservationsForVisit(visitUuid)
    const visits = await this.countedVisits(patientUuid)
    const unsent = visits.filter(({ uuid }) => uuid === visitUuid).flatMap(unsentOf)
    const whole = await Promise.all(unsent.map(({ encounterUuid }) => store.getEncounterByEncounterUuid(encounterUuid)))
    const standing = whole.flatMap(each => each?.encounter.observations ?? []).filter(({ voided }) => !voided)
    const named = { conceptNames: obsIgnoreList ?? [], uuids: {} }
    return this.folded([...standing.map(observation => ({ observation })), ...rows], named)
  }

  /** Their encounters come without the observations, of which a patient in long-term care has thousands. */
  private async countedVisits(patientUuid: string): Promise<readonly CountedVisit[]> {
    const stored = await storeOf(this.services).getEncountersByPatientUuid(patientUuid, { withoutObservations: true })
    const { results } = (await this.services.visitService.search({ patient: patientUuid })).data
    return countedVisits(
      stored.map(({ encounter }) => encounter),
      results,
    )
  }

  /**
   * A value with its details takes another name than that of its group, and may be a row of its own. Whoever asks for it
   * by the name of the group or of its answer finds it there, and so does whoever asks by a name that the concept was
   * given later.
   */
  private folded(rows: readonly StoredObservation[], { conceptNames, uuids }: Asked): Answer {
    const data = rows.map(({ observation }) => observation)
    // The server has not given the concept its short name yet, by which the field was labelled.
    for (const { concept, label } of everyObservation(data))
      if (label && !concept.shortName) Object.assign(concept, { shortName: label })
    const nameAsked = ({ concept }: ObservationRecord) =>
      conceptNames.find(asked => asked === concept.name || uuids[asked] === concept.uuid)
    const named = everyObservation(data).flatMap(observation => {
      const answer = isOneField(observation) ? answerOf(observation) : undefined
      const name = nameAsked(observation) ?? (answer && nameAsked(answer))
      return name ? [{ observation, name }] : []
    })
    this.mapper.preProcessObs({ concept: { uuid: '' }, groupMembers: data })
    for (const { observation, name } of named) Object.assign(observation.concept, { name })
    return { data }
  }

  getByUuid = emptyResults
  fetchForEncounter = emptyResults
  fetchForPatientProgram = emptyResults
  getObsRelationship = emptyResults
  getObsInFlowSheet = emptyResults
}
