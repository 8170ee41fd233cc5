import type { NamedRecord } from '../../records/common'
import type { EncounterTransaction, ObservationRecord } from '../../records/encounter'
import type { ConceptRecord } from '../../records/metadata'
import { ObservationMapper } from '../obs/observationMapper'
import { DrugOrderViewModel } from '../orders/drugs/drugOrderViewModel'
import { drugOrdersOf, timesTaken } from '../orders/drugs/savedOrders'
import { standingOrders } from '../orders/drugs/visitDrugOrder'
import { Consultation, type LoadedEncounter } from './consultation'
import { LabResultsMapper } from './labResult'
import { Note } from './note'
import { Specimen, type SpecimenRecord } from './specimen'
import { TestOrder } from './testOrder'

/** The empty list where the server has no such concept. */
type NoteConcept = ConceptRecord | readonly []

/** With its name, by which the dashboard finds a note that is not sent yet. */
const conceptOf = (concept: NoteConcept): NamedRecord =>
  'uuid' in concept ? { uuid: concept.uuid, name: concept.name?.name } : { uuid: '' }

function specimenOf({ sample, report, ...record }: SpecimenRecord): Specimen {
  const shown = (tree: unknown) => (tree ? new ObservationMapper().map([tree as ObservationRecord], {}) : [])
  return new Specimen({
    ...record,
    sample: sample && { ...sample, additionalAttributes: shown(sample.additionalAttributes) },
    report: report && { ...report, results: shown(report.results) },
  })
}

export class ConsultationMapper {
  private readonly noteConcepts: readonly [NamedRecord, NamedRecord]

  constructor(
    _dosageFrequencies: unknown,
    _dosageInstructions: unknown,
    consultationNoteConcept: NoteConcept,
    labOrderNoteConcept: NoteConcept,
  ) {
    this.noteConcepts = [conceptOf(consultationNoteConcept), conceptOf(labOrderNoteConcept)]
  }

  /** A list that the encounter lacks counts as empty. */
  map(loaded: LoadedEncounter): Consultation {
    const encounter = loaded as Partial<EncounterTransaction>
    const observations = (encounter.observations ?? []).filter(({ voided }) => !voided)
    const orders = encounter.orders ?? []
    const drugOrders = drugOrdersOf(encounter).filter(({ voided }) => !voided)
    const timeTaken = timesTaken(drugOrders)
    const isOf = (observation: ObservationRecord, { uuid }: NamedRecord) => observation.concept?.uuid === uuid
    const notesOf = (concept: NamedRecord) => {
      const saved = observations.filter(each => isOf(each, concept))
      return saved.length ? saved.map(each => new Note(concept, each)) : [new Note(concept)]
    }
    return new Consultation(loaded, {
      consultationNotes: notesOf(this.noteConcepts[0]),
      labOrderNotes: notesOf(this.noteConcepts[1]),
      observations: observations.filter(each => !this.noteConcepts.some(concept => isOf(each, concept))),
      orders: orders
        .filter(({ action, dateStopped }) => action !== 'DISCONTINUE' && !dateStopped)
        .map(order => new TestOrder(order)),
      investigations: orders.filter(({ voided }) => !voided),
      labResults: new LabResultsMapper().map(encounter),
      treatmentDrugs: standingOrders(drugOrders).map(order =>
        DrugOrderViewModel.createFromContract({ ...order, ...timeTaken(order) }),
      ),
      specimens: (encounter.extensions?.mdrtbSpecimen as SpecimenRecord[] | null | undefined)?.map(specimenOf),
    })
  }
}

interface Configurations {
  dosageFrequencyConfig(): unknown
  dosageInstructionConfig(): unknown
  consultationNoteConcept(): NoteConcept
  labOrderNotesConcept(): NoteConcept
}

export const consultationMapperOf = (configurations: Configurations) =>
  new ConsultationMapper(
    configurations.dosageFrequencyConfig(),
    configurations.dosageInstructionConfig(),
    configurations.consultationNoteConcept(),
    configurations.labOrderNotesConcept(),
  )
