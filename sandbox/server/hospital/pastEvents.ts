/*
 * Fills the event log with what existed before the server started, so that a reader of the log
 * starts from a full history. Patients go first, by number, each followed by their past encounters
 * and, if they were tested, one lab event; concepts, forms and addresses come after them. An event
 * holds the address of its object, not the object itself.
 */
import type { FormRecord } from '../../../app/common/records/metadata'
import { V1 } from '../http/paths'
import { concepts } from './dictionary'
import { encounterAddress, type Hospital, patientAddress } from './hospital'
import { labResultsAddress, wasTested } from './ordering/laboratory'
import { addressEntries, chainOf } from './places'
import { uuidOf } from './seed'

export const formAddress = (uuid: string): string => `${V1}/form/${uuid}`

/** Sets, and what no set holds: the rest reaches devices inside its sets. */
function conceptsForDevices() {
  // Membership is tested by object identity, so members and answers must be the very objects of
  // the concepts list; a copy would count as held by nothing.
  const held = new Set(
    concepts.flatMap(({ setMembers = [], answers }) => [...setMembers, ...(answers as typeof concepts)]),
  )
  // A concept with members stays even if a larger set holds it; one without members stays only if
  // it is neither a member nor an answer anywhere.
  return concepts.filter(concept => concept.setMembers?.length || !held.has(concept))
}

/** Writes down what had happened before the server started. */
export function logPast({ log, population, encounters }: Hospital, forms: readonly FormRecord[]): void {
  for (let number = 0; number < population.size; number++) {
    const uuid = population.uuidAt(number)
    const area = population.villageAt(number).parent?.code
    log.append('patient', {
      uuid: uuidOf('patient event', number),
      category: 'patient',
      object: patientAddress(uuid),
      area,
    })
    encounters.pastOf(number).forEach((encounter, at) => {
      // The identifier rests on the position in the patient's past: the second encounter of
      // patient 12 is seeded with "12/1", so reordering that past would give the events other
      // identifiers.
      const event = {
        uuid: uuidOf('encounter event', `${number}/${at}`),
        category: 'Encounter',
        object: encounterAddress(encounter),
        area,
      }
      log.append('encounter', event)
    })
    if (wasTested(number))
      log.append('encounter', {
        uuid: uuidOf('lab event', number),
        category: 'LabOrderResults',
        object: labResultsAddress(uuid),
        area,
      })
  }
  for (const { uuid } of conceptsForDevices()) {
    log.append('concepts', {
      uuid: uuidOf('concept event', uuid),
      category: 'offline-concepts',
      object: `${V1}/concept/${uuid}?v=full`,
    })
  }
  for (const { uuid } of forms)
    log.append('forms', { uuid: uuidOf('form event', uuid), category: 'forms', object: formAddress(uuid) })
  for (const entry of addressEntries) {
    // An entry with a block in its chain is logged under that block's code; one without is a
    // parent entry and goes under its own code.
    const block = chainOf(entry).find(({ level }) => level.name === 'Block')
    const category = block ? 'addressHierarchy' : 'parentAddressHierarchy'
    log.append('address', {
      uuid: uuidOf('address event', entry.code),
      category,
      object: `${V1}/addressHierarchy/${entry.uuid}`,
      area: (block ?? entry).code,
    })
  }
}
