import type { PatientRecord } from '../../../app/common/records/patient'
import { patientRecord } from './patientRecord'
import type { AddressEntry } from './places'
import { villages } from './places'
import type { Population } from './population'

/** The block in which somebody lives: its devices hear of them. */
export const blockOf = (village: AddressEntry | undefined): AddressEntry | undefined => village?.parent

/** Everybody whom the hospital knows: the invented people, and what was registered or changed since the server started. */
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
    for (const { identifier } of this.written.get(record.uuid)?.identifiers ?? []) this.owners.delete(String(identifier))
    for (const { identifier } of record.identifiers ?? []) this.owners.set(String(identifier), record.uuid)
    this.written.set(record.uuid, record)
  }

  /** Who has this identifier. */
  ownerOf(identifier: string): string | undefined {
    const invented = this.population.ownerOf(identifier)
    return this.owners.get(identifier) ?? (invented && !this.written.has(invented) ? invented : undefined)
  }

  /** The area that hears of a patient. */
  areaOf(record: PatientRecord): string | undefined {
    const name = record.person.addresses?.[0]?.cityVillage
    return blockOf(villages.find(village => village.name === name))?.code
  }

  /** Everybody, one after another; a search stops when it has enough. */
  *all(): Generator<PatientRecord> {
    for (const record of this.written.values()) yield record
    for (let number = this.population.size - 1; number >= 0; number--) {
      if (!this.written.has(this.population.uuidAt(number))) yield patientRecord(this.population.at(number))
    }
  }
}
