import { hasList } from '../../page/http/answers'
import type { NamedRecord, Results } from '../../records/common'
import type { ServerServices } from './serverServices'

type Mappings = Results<{ readonly mappings?: readonly NamedRecord[] }>

/** What the hospital has assigned to a program or a location, such as types of encounters. */
export const typeMapping = (
  { constants, http }: ServerServices,
  query: { readonly entityUuid?: string; readonly mappingType: string },
) =>
  http.get<Mappings>(constants.entityMappingUrl, {
    params: { ...query, s: 'byEntityAndMappingType' },
    accepts: hasList('results'),
  })
