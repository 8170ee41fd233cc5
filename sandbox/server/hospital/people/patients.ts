import type { PatientRecord } from '../../../../app/common/records/patient'
import { villages } from '../places'
import { patientRecord } from './patientRecord'
import type { Population } from './population'

/**
 * Everybody whom the hospital knows: the invented people, and what was registered or changed since the server started.
 */
export class Patients {
  /** Records that differ from the invented ones, in the order in which they changed first. */
  private readonly written = new Map<string, PatientRecord>()
  private readonly owners = new Map<string, string>()
  readonly pictures = new Map<string, Buffer>()

  constructor(private readonly population: Population) {}

  find(uuid: string): PatientRecord | undefined {
    const written = this.written.get(uuid)
    if (written) return written
    const villager = this.population.find(uuid)
    return villager && patientRecord(villager)
  }

  write(record: PatientRecord): void {
    for (const { identifier } of this.written.get(record.uuid)?.identifiers ?? [])
      this.owners.delete(String(identifier))
    for (const { identifier } of record.identifiers ?? []) this.owners.set(String(identifier), record.uuid)
    this.written.set(record.uuid, record)
  }

  /** Who has this identifier. */
  ownerOf(identifier: string): string | undefined {
    const invented = this.population.ownerOf(identifier)
    return this.owners.get(identifier) ?? (invented && !this.written.has(invented) ? invented : undefined)
  }

  /** The area whose devices hear of a patient: the block of the village. */
  areaOf(record: PatientRecord): string | undefined {
    const name = record.person.addresses?.[0]?.cityVillage
    return villages.find(village => village.name === name)?.parent?.code
  }

  /** People whose name and number, as one text in small letters, meet the test; who came last stands first. */
  search(matches: (text: string) => boolean, limit: number): PatientRecord[] {
    const found = [...this.written.values()].reverse().filter(({ display }) => matches(String(display).toLowerCase()))
    for (let number = this.population.size - 1; number >= 0 && found.length < limit; number--) {
      const person = this.population.at(number)
      const text = [person.identifier, person.givenName, person.middleName, person.familyName].join(' ').toLowerCase()
      if (matches(text) && !this.written.has(person.uuid)) found.push(patientRecord(person))
    }
    return found.slice(0, limit)
  }
}
