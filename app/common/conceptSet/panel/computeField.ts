import type { Consultation } from '../../domain/consultation/consultation'
import { EncounterTransactionMapper } from '../../domain/consultation/encounterTransactionMapper'
import type { ObservationSource } from '../../domain/observationFilter'
import { DrugOrderViewModel } from '../../domain/orders/drugs/drugOrderViewModel'
import type { ObservationRecord } from '../../records/encounter'
import type { DomainServices } from '../../strategies/domainServices'
import { loginLocationUuid } from '../../strategies/loginLocation'
import type { SharedServices } from '../../strategies/shared'
import type { DrugServices } from '../../strategies/shared/drugServices'
import { sameRecord } from '../../util/sameRecord'
import type { ConceptSetSection } from '../sections/conceptSetSection'
import { isDetails, isSavedNode, isTreeNode } from '../tree/treeNode'
import { isAnswer, isSameAnswer } from '../tree/values'

export type ComputeServices = Pick<DomainServices, 'conceptSetService' | 'encounterService'> &
  Pick<SharedServices, 'retrospectiveEntryService'> &
  Pick<DrugServices, 'treatmentConfig'> &
  Parameters<typeof loginLocationUuid>[0]

type Records = readonly ObservationRecord[]

const isUnchanged = (sent: unknown, answered: unknown) =>
  isAnswer(answered) ? isSameAnswer(sent, answered) : sameRecord(sent ?? null, answered ?? null)

/** Only what the server has changed is taken: the person may have gone on typing. */
function copyValues(sources: readonly ObservationSource[], sent: Records = [], answered: Records = []): void {
  for (const [index, node] of sources.entries()) {
    const [before, after] = [sent[index], answered[index]]
    if (!isTreeNode(node) || !before || after?.concept.uuid !== node.concept.uuid) continue
    const members = [...node.groupMembers].filter(isSavedNode)
    copyValues(members, before.groupMembers, after.groupMembers)
    if (!members.length && !isUnchanged(before.value, after.value)) node.value = after.value
    const hasNewValue = isDetails(node) && !isUnchanged(before.value, node.toRecord().value)
    if (hasNewValue) node.onValueChanged()
  }
}

/** Has the server work out values and drugs from what the consultation holds. A device answers what it was given. */
export async function computeField(
  services: ComputeServices,
  consultation: Consultation,
  patient: { readonly uuid: string },
  { conceptName: name, uuid }: ConceptSetSection,
): Promise<void> {
  const { conceptSetService, encounterService, retrospectiveEntryService } = services
  consultation.preSaveHandler.fire()
  const sources = [...consultation.observations]
  const entry = retrospectiveEntryService.getRetrospectiveEntry()
  const draft = new EncounterTransactionMapper().map(consultation, patient, loginLocationUuid(services), entry)
  const sent = encounterService.buildEncounter(draft).observations ?? []
  const { data } = await conceptSetService.getComputedValue({
    encounterModifierObservations: sent,
    drugOrders: [],
    conceptSetData: { name, uuid },
    patientUuid: patient.uuid,
    encounterDateTime: draft.encounterDateTime,
  })
  copyValues(sources, sent, data.encounterModifierObservations)
  if (!data.drugOrders?.length) return
  const config = await services.treatmentConfig()
  const lines = data.drugOrders.map(order => DrugOrderViewModel.createFromContract(order, config))
  consultation.newlyAddedTreatments.push(...lines)
  consultation.markEdited()
}
