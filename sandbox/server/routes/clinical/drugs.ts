/*
 * Serves the choices of a prescriber: drugs by name or within a set, order sets by name, and a
 * dose worked out from body weight. Drug searches run over a catalogue that is built once on
 * loading, with synonyms added to each concept.
 */
import { findConcept } from '../../hospital/dictionary'
import { medicineSynonyms } from '../../hospital/dictionary/medicines'
import type { Hospital } from '../../hospital/hospital'
import { orderSets } from '../../hospital/ordering/orderSets'
import { drugs, isInSet } from '../../hospital/ordering/pharmacy'
import { encountersIn, observationsOf } from '../../hospital/records/recordSearch'
import { listed, Refusal, type Routes } from '../../http/answers'
import { core, V1 } from '../../http/paths'

const holds = (text: string, part: string) => text.toLowerCase().includes(part.toLowerCase())

const catalogue = drugs.map(drug => {
  const names = [drug.concept.name, ...(medicineSynonyms[drug.concept.name] ?? [])].map(name => ({ name }))
  return { ...drug, concept: { ...drug.concept, names } }
})

/**
 * The drug itself stands in the list beside its concept's names, so a match on any of them is
 * enough.
 */
const named = (part: string) =>
  catalogue.filter(drug => [drug, ...drug.concept.names].some(({ name }) => holds(name, part)))

/** What a prescriber chooses from. */
export const drugRoutes = (hospital: Hospital): Routes => ({
  [`GET ${V1}/drug`]: request => {
    // The meaning of q depends on s: with byConceptSet it names the set, and the text to look for
    // is in searchTerm. Otherwise q is that text.
    const { s, q = '', searchTerm = '', conceptUuid } = request.req.query()
    if (s !== 'byConceptSet')
      return listed(
        request,
        named(q).filter(({ concept }) => !conceptUuid || concept.uuid === conceptUuid),
      )
    if (!findConcept(q)) throw new Refusal(400, `There is no concept ${q}`)
    return listed(
      request,
      named(searchTerm).filter(({ concept }) => isInSet(q, concept.uuid)),
    )
  },
  [`GET ${V1}/zanvikorderset`]: request =>
    listed(
      request,
      orderSets.filter(({ name }) => holds(name, request.req.query('q') ?? '')),
    ),
  [`GET ${core}/calculateDose`]: request => {
    const { patientUuid, baseDose, doseUnit, dosingRule } = JSON.parse(request.req.query('dosageRequest') ?? '{}')
    if (dosingRule !== 'mg/kg') throw new Refusal(400, `There is no dosing rule ${dosingRule}`)
    // The dose follows the latest recorded weight. A baseDose of 15 and a weight of 20 give 300,
    // in the doseUnit that was sent.
    const [weight] = observationsOf(encountersIn(hospital, { patientUuid }), ['Weight'], 'latest')
    if (!weight) throw new Refusal(400, 'The weight of this patient has not been recorded.')
    return { value: baseDose * Number(weight.value), doseUnit }
  },
})
