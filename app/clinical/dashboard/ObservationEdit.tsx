import { EditObservation } from '../../common/displayControls/editObservation/EditObservation'
import type { ObservationRecord } from '../../common/records/encounter'

/** One saved observation, on the form of its concept. */
export function ObservationEdit({ observation }: { observation: ObservationRecord }) {
  const { uuid, encounterUuid, concept, conceptNameToDisplay } = observation
  return (
    <main>
      <EditObservation
        key={uuid}
        observation={{ uuid, encounterUuid: String(encounterUuid) }}
        conceptSetName={String(concept.name)}
        conceptDisplayName={String(conceptNameToDisplay ?? concept.name)}
      />
    </main>
  )
}
