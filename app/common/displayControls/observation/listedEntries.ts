import { listAddressOf } from '../../../components/zanvik-form-controls/src/helpers/kinds'
import { formRequests } from '../../../components/zanvik-form-controls/src/helpers/media/FormRequests'
import type { ObservationRecord } from '../../records/encounter'
import { RememberedAnswers } from '../../strategies/rememberedAnswers'
import { pause } from '../../util/calls/pause'
import { diagnosticLog } from '../../util/diagnosticLog'
import type { Uses } from '../frame/services'
import { type FormControl, placeOnForm } from './formHierarchy'
import { type FormSource, layoutsOf } from './formHierarchyService'

type Records = readonly ObservationRecord[]
type Entries = readonly { readonly id: number; readonly name: string }[]

const IS_NUMBER = /^\d+$/

/** How long findings wait for names, in milliseconds: a weak network often neither answers nor refuses. */
export const PATIENCE = 3000

/** A form records a place or a provider by its number in a list of the server. */
const isListed = ({ concept, formFieldPath, value }: ObservationRecord) =>
  concept.dataType === 'Complex' && Boolean(formFieldPath) && IS_NUMBER.test(String(value ?? ''))

const listedIn = (records: Records): ObservationRecord[] =>
  records.flatMap(record => [...(isListed(record) ? [record] : []), ...listedIn(record.groupMembers ?? [])])

const everyControl = (controls: readonly FormControl[]): FormControl[] =>
  controls.flatMap(control => [control, ...everyControl(control.controls ?? [])])

type Services = Uses<'$zanvikTranslate' | 'constants' | 'http'> & FormSource

const lists = new WeakMap<Services['http'], RememberedAnswers>()

/** A page asks for each list once. One that comes too late for these findings names the next. */
function remembering({ constants, http }: Services) {
  const known = lists.get(http) ?? new RememberedAnswers({ http })
  lists.set(http, known)
  return formRequests({ constants, http: { get: (...asked) => known.get(...asked), post: http.post } }, undefined)
}

/** The records with names in the place of such numbers. A number whose list can't be had says what it is. */
export async function withListedNames(services: Services, records: Records): Promise<Records> {
  const listed = listedIn(records)
  if (listed.length === 0) return records
  const places = new Map(listed.map(record => [record, placeOnForm(record.formFieldPath)]))
  const layouts = await layoutsOf(services, new Set([...places.values()].flatMap(place => place?.form ?? [])))
  const addressOf = (record: ObservationRecord) => {
    const place = places.get(record)
    const controls = everyControl(layouts.get(place?.form ?? '')?.controls ?? [])
    const control = controls.find(({ id }) => String(id) === place?.steps.at(-1)?.id)
    return control && listAddressOf(control)
  }
  const addresses = new Map(listed.map(record => [record, addressOf(record)]))
  const { getResults } = remembering(services)
  const entries = new Map<string | undefined, Entries>()
  const reading = [...new Set(addresses.values())].map(async address => {
    if (!address) return
    const note = (failure: unknown) => diagnosticLog('The names of places or providers could not be read', failure)
    entries.set(address, (await getResults<Entries[number]>(address).catch(note)) ?? [])
  })
  await Promise.race([Promise.all(reading), pause(PATIENCE)])
  const named = (record: ObservationRecord): ObservationRecord => {
    const groupMembers = record.groupMembers?.map(named)
    if (!places.has(record)) return groupMembers ? { ...record, groupMembers } : record
    const entry = entries.get(addresses.get(record))?.find(({ id }) => id === Number(record.value))
    const unnamed = services.$zanvikTranslate.translate('FORM_UNNAMED_ENTRY')
    const name = entry?.name ?? unnamed.replace('{number}', String(record.value))
    return { ...record, value: { name } }
  }
  return records.map(named)
}
