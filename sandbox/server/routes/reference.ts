/*
 * Answers the requests for reference data that stays the same for every patient: types, drug order
 * choices, global properties and the mapping of places to types. Most answers are fixed lists from
 * the registry and the dictionary, passed through listed or reshaped into the form the client
 * expects. The entity mappings are the one part that is worked out, from the name of a location.
 */
import { findConcept } from '../hospital/dictionary'
import { frequencies, instructions, medicines, routes, units } from '../hospital/dictionary/medicines'
import type { Hospital } from '../hospital/hospital'
import { locations } from '../hospital/locations'
import {
  attributeTypes,
  defaultEncounterType,
  encounterTypes,
  identifierTypes,
  orderTypes,
  relationshipTypes,
  visitTypes,
} from '../hospital/registry'
import { listed, type Request, type Routes } from '../http/answers'
import { core, V1 } from '../http/paths'

const named = (names: readonly string[]) => names.map(name => ({ name, rootConcept: null }))
/**
 * Turns a list of types into an object from name to uuid. Should two types share a name, the later
 * one wins.
 */
const uuidsByName = (types: readonly { readonly name: string; readonly uuid: string }[]) =>
  Object.fromEntries(types.map(({ name, uuid }) => [name, uuid]))

/**
 * Frequencies and the order attribute take their uuid from the concept of the same name; without
 * such a concept the uuid is undefined and vanishes from the JSON. The forms go through a Set
 * because several medicines can share one.
 */
const drugOrderConfiguration = () => ({
  doseUnits: named(units.dose),
  routes: named(routes),
  durationUnits: named(units.duration),
  dispensingUnits: named(units.dispensing),
  dosingInstructions: named(instructions),
  frequencies: frequencies.map(({ name, frequencyPerDay }) => ({
    uuid: findConcept(name)?.uuid,
    name,
    frequencyPerDay,
  })),
  orderAttributes: [findConcept('Dispensed')].map(concept => ({
    uuid: concept?.uuid,
    name: 'Dispensed',
    shortName: 'Dispensed',
  })),
  dosageForms: named([...new Set(medicines.map(({ form }) => form))]),
})

/**
 * The keys are location names and the values visit type names, so renaming either elsewhere breaks
 * the link without an error. A place that is not listed gets no visit type.
 */
const visitTypeAt: Readonly<Record<string, string>> = { OPD: 'OPD', 'Ward 7': 'IPD', 'Village Clinic': 'Field' }

/** Which type belongs to a place. */
const typesByMapping = {
  loginlocation_visittype: (place: string) => visitTypes.filter(({ name }) => name === visitTypeAt[place]),
  location_encountertype: () => encounterTypes.filter(({ name }) => name === defaultEncounterType),
}

function mappings(request: Request) {
  const { mappingType = '', entityUuid } = request.req.query()
  // An unknown mapping type gets a function that finds nothing, so the answer is an empty list and
  // not an error.
  const typesAt = typesByMapping[mappingType as keyof typeof typesByMapping] ?? (() => [])
  // Without entityUuid every location is considered, but those without a matching type are left
  // out. Asked for loginlocation_visittype, Ward 7 comes with the visit type IPD, while a place
  // missing from visitTypeAt does not appear.
  return locations
    .filter(({ uuid, name }) => (entityUuid === undefined || uuid === entityUuid) && typesAt(name).length)
    .map(({ uuid, name }) => ({ entity: { uuid, name, display: name }, mappings: typesAt(name) }))
}

export const referenceRoutes = ({ properties }: Hospital): Routes => ({
  [`GET ${V1}/idgen/identifiertype`]: () => identifierTypes,
  [`GET ${core}/sql/globalproperty`]: request => {
    // An unknown property is answered with an empty body and status 200.
    const value = properties[request.req.query('property') ?? ''] ?? ''
    return request.body(value, 200, {
      'Content-Type': request.req.header('Accept')?.startsWith('text/plain') ? 'text/plain' : 'application/json',
    })
  },
  [`GET ${core}/config/zanvikencounter`]: () => ({
    encounterTypes: uuidsByName(encounterTypes),
    visitTypes: uuidsByName(visitTypes),
    orderTypes: uuidsByName(orderTypes),
    conceptData: {},
  }),
  [`GET ${core}/config/patient`]: () => ({ personAttributeTypes: attributeTypes }),
  [`GET ${core}/config/drugOrders`]: drugOrderConfiguration,
  [`GET ${V1}/relationshiptype`]: request => listed(request, relationshipTypes),
  [`GET ${V1}/personattributetype`]: request => listed(request, attributeTypes),
  [`GET ${V1}/entitymapping`]: request => listed(request, mappings(request)),
  [`GET ${V1}/ordertype`]: request => listed(request, orderTypes),
  // The last part of the path may be either the uuid or the name of the type.
  [`GET ${V1}/encountertype/:name`]: request =>
    encounterTypes.find(({ uuid, name }) => [uuid, name].includes(request.req.param('name') ?? '')),
})
