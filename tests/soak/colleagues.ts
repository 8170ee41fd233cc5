import { randomUUID } from 'node:crypto'
import type { PatientRecord, PersonRecord } from '../../app/common/records/patient'
import type { Hospital } from '../../sandbox/server/hospital/hospital'
import { attributeTypeNamed } from '../../sandbox/server/hospital/registry'
import type { Dice } from '../../sandbox/server/hospital/seed'
import type { Finding } from './comparison'
import { noteOf } from './facts'

/** No form of the soak touches it. */
const TYPE = attributeTypeNamed('rationCard')
const isOwn = ({ attributeType }: { readonly attributeType: { readonly uuid: string } }) =>
  attributeType.uuid === TYPE?.uuid

/** They work at the server, on patients of whom the device has copies. */
export class Colleagues {
  /** By patient, what has been entered last beside the work of the device. */
  private readonly entered = new Map<string, string>()

  constructor(private readonly hospital: Hospital) {}

  rename(uuid: string, dice: Dice): void {
    this.edit(uuid, ({ names }) => ({
      names: names?.map(name => ({ ...name, middleName: noteOf(dice.number(1e6, 2e6)) })),
    }))
  }

  /** Of somebody whom the device edits too, so only while that is switched off: the server keeps what comes last. */
  addTo(uuid: string, value: string): void {
    const attribute = { uuid: randomUUID(), attributeType: { uuid: TYPE?.uuid ?? '' }, value }
    this.edit(uuid, ({ attributes = [] }) => ({ attributes: [...attributes.filter(each => !isOwn(each)), attribute] }))
    this.entered.set(uuid, value)
  }

  /** What a device has taken back although nobody has touched it there. */
  check(): Finding[] {
    return [...this.entered].flatMap(([uuid, value]) => {
      const { attributes } = (this.hospital.patients.find(uuid) as PatientRecord).person
      const found = attributes?.filter(each => !each.voided && isOwn(each)).map(each => each.value)
      if (String(found) === value) return []
      return [{ harm: 'lost', text: `${uuid}: a colleague has entered ${value}, the server has ${found}` } as const]
    })
  }

  private edit(uuid: string, change: (person: PersonRecord) => Partial<PersonRecord>): void {
    const patient = this.hospital.patients.find(uuid)
    if (patient) this.hospital.changePatient({ ...patient, person: { ...patient.person, ...change(patient.person) } })
  }
}
