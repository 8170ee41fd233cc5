import type { AttributeType } from './treatmentConfig'

/** A mark on an order, such as "Dispensed". It is saved as an observation, not with the order. */
export interface OrderAttribute {
  readonly name: string
  readonly shortName?: string
  readonly conceptUuid?: string
  /** A text only on a line that was read without a configuration. */
  readonly value?: boolean | string
  readonly obsUuid?: string
  readonly encounterUuid?: string
}

/** The names of what has been noted. */
export const marksOf = ({ orderAttributes }: { readonly orderAttributes: readonly OrderAttribute[] }) =>
  orderAttributes.filter(({ value }) => String(value) === 'true').map(({ name }) => name)

/** One attribute for each that is configured, with what the saved order says of it. */
export const attributesOf = (types: readonly AttributeType[], saved?: readonly OrderAttribute[] | null) =>
  types.map(({ name, shortName, uuid }): OrderAttribute => {
    const own = saved?.find(attribute => attribute.name === name)
    const { obsUuid, encounterUuid } = own ?? {}
    return { name, shortName, conceptUuid: uuid, value: own && own.value === 'true', obsUuid, encounterUuid }
  })

export const attributeObservations = (attributes: readonly OrderAttribute[], orderUuid?: string | null) =>
  attributes
    .filter(({ value, obsUuid }) => value === true || obsUuid)
    .map(({ value, obsUuid, conceptUuid = '' }) => ({
      uuid: obsUuid,
      value: value === true,
      orderUuid,
      concept: { uuid: conceptUuid },
    }))
