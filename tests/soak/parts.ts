/**
 * What a change holds beside its number follows from that number. So a record that lacks a part of its change, or has one
 * of another, is noticed.
 */

import type { PersonRecord } from '../../app/common/records/patient'
import { attributeTypes } from '../../app/common/records/testRecords'

type Parts = Readonly<Record<string, unknown>>

const { phone } = attributeTypes

/** Each list has another length, so that two changes seldom agree in everything. */
const oneOf = <T>(choices: readonly T[], change: number) => choices[change % choices.length]

export const partsOf = {
  observation: (change: number) => ({
    comment: `Seen ${change} times`,
    interpretation: oneOf([null, 'ABNORMAL'], change),
  }),
  diagnosis: (change: number) => ({
    order: oneOf(['PRIMARY', 'SECONDARY'], change),
    certainty: oneOf(['PRESUMED', 'PRESUMED', 'CONFIRMED'], change),
  }),
  drug: (change: number) => ({
    duration: 5 + (change % 11),
    durationUnits: 'Day(s)',
    dosingInstructions: {
      dose: 1 + (change % 7),
      doseUnits: 'Tablet(s)',
      route: oneOf(['Oral', 'Topical', 'Nasal'], change),
      frequency: oneOf(['Once a day', 'Twice a day'], change),
      administrationInstructions: JSON.stringify({
        instructions: 'After meals',
        additionalInstructions: `No. ${change}`,
      }),
    },
  }),
  name: (change: number) => ({
    gender: oneOf(['F', 'M', 'O'], change),
    cityVillage: `Rampur ${change}`,
    phoneNumber: String(9_800_000_000 + change),
  }),
}

/** What the record of a person says of these. */
export const partsOfPerson = ({ addresses = [], attributes = [], gender }: PersonRecord): Parts => ({
  gender,
  cityVillage: addresses[0]?.cityVillage,
  phoneNumber: attributes.find(({ attributeType, voided }) => !voided && attributeType.uuid === phone.uuid)?.value,
})

/** The names of the parts in which a record differs. */
export const differing = (expected: Parts, found: Parts | null | undefined): string[] =>
  Object.entries(expected).flatMap(([name, value]) =>
    typeof value === 'object' && value
      ? differing(value as Parts, found?.[name] as Parts)
      : (found?.[name] ?? null) === value
        ? []
        : [`${name} ${found?.[name]}`],
  )
