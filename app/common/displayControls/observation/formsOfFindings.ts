import { listAddressOf } from '../../../components/zanvik-form-controls/src/helpers/kinds'
import { formRequests } from '../../../components/zanvik-form-controls/src/helpers/media/FormRequests'
import { model } from '../../page/model'
import type { ObservationRecord } from '../../records/encounter'
import { RememberedAnswers } from '../../strategies/rememberedAnswers'
import { pause } from '../../util/calls/pause'
import { diagnosticLog } from '../../util/diagnosticLog'
import { groupBy } from '../../util/groupBy'
import type { Uses } from '../frame/services'
import {
  arrange,
  type FormControl,
  FormHeading,
  type FormLayout,
  fieldOf,
  placeOnForm,
  type ShownEntry,
} from './formHierarchy'
import { type FormSource, layoutsOf } from './formHierarchyService'

type Records = readonly ObservationRecord[]
type Entries = readonly { readonly id: number; readonly name: string }[]

const IS_NUMBER = /^\d+$/

/** How long findings wait for their forms, in milliseconds: a weak network often neither answers nor refuses. */
const PATIENCE = 3000

/** A form records a place or a provider by its number in a list of the server. */
const isListed = ({ concept, formFieldPath, value }: ObservationRecord) =>
  concept.dataType === 'Complex' && Boolean(formFieldPath) && IS_NUMBER.test(String(value ?? ''))

const everyRecord = (records: Records): ObservationRecord[] =>
  records.flatMap(record => [record, ...everyRecord(record.groupMembers ?? [])])

const everyControl = (controls: readonly FormControl[]): FormControl[] =>
  controls.flatMap(control => [control, ...everyControl(control.controls ?? [])])

const withoutHeadings = (shown: readonly ShownEntry<ObservationRecord>[]): Records =>
  shown.flatMap(entry => (entry instanceof FormHeading ? withoutHeadings(entry.groupMembers) : [entry]))

type Services = Uses<'$zanvikTranslate' | 'constants' | 'http' | 'session'> & FormSource

const lists = new WeakMap<Services['http'], RememberedAnswers>()

/** A page asks for each list once. */
function remembering({ constants, http }: Services) {
  const known = lists.get(http) ?? new RememberedAnswers({ http })
  lists.set(http, known)
  return formRequests({ constants, http: { get: (...asked) => known.get(...asked), post: http.post } }, undefined)
}

/** What the forms tell of the findings recorded on them: their order, and the names of places and providers. */
export class FormsOfFindings {
  layouts: ReadonlyMap<string, FormLayout> = new Map()
  /** By their addresses. */
  private lists: ReadonlyMap<string, Entries> = new Map()
  private isAwaited = true

  constructor(private readonly services: Services) {
    model(this, { services: false })
  }

  /**
   * Ends in time for the findings to be shown, and what comes later is seen there all the same. Paper waits for the forms:
   * without the name of a section it would not say which eye is meant.
   */
  async read(records: Records): Promise<void> {
    const arranged = this.readLayouts(records)
    const named = arranged.then(() => this.readLists(records))
    if (this.services.session.isBeingPrinted) await arranged
    await Promise.race([named, pause(PATIENCE)])
  }

  /**
   * The records with names in the place of such numbers. A number whose list can't be had says what it is, and so it does
   * on paper, where nothing comes later.
   */
  named(records: Records): Records {
    return records.map(record => {
      const { groupMembers = [] } = record
      if (isListed(record)) return { ...record, value: { name: this.nameOf(record) } }
      return everyRecord(groupMembers).some(isListed) ? { ...record, groupMembers: this.named(groupMembers) } : record
    })
  }

  /** First those of no form, then those of each in the order of its fields: what was added later is stored last. */
  arranged(records: Records): Records {
    const fields = records.flatMap(record => fieldOf(record) ?? [])
    const ofForms = [...groupBy(fields, ({ form }) => form)].flatMap(([form, ofForm]) =>
      arrange(this.layouts.get(form)?.controls ?? [], ofForm),
    )
    return [...records.filter(record => !fieldOf(record)), ...withoutHeadings(ofForms)]
  }

  private nameOf(record: ObservationRecord): string {
    const entries = this.lists.get(this.addressOf(record) ?? '')
    const name = entries?.find(({ id }) => id === Number(record.value))?.name
    const { $zanvikTranslate, session } = this.services
    const unnamed = () => $zanvikTranslate.translate('FORM_UNNAMED_ENTRY').replace('{number}', String(record.value))
    return name ?? (this.isAwaited && !session.isBeingPrinted ? '…' : unnamed())
  }

  private addressOf({ formFieldPath }: ObservationRecord): string | undefined {
    const place = placeOnForm(formFieldPath)
    const controls = everyControl(this.layouts.get(place?.form ?? '')?.controls ?? [])
    const control = controls.find(({ id }) => String(id) === place?.steps.at(-1)?.id)
    return control && listAddressOf(control)
  }

  private async readLayouts(records: Records): Promise<void> {
    const wanted = everyRecord(records).flatMap(({ formFieldPath }) => placeOnForm(formFieldPath)?.form ?? [])
    const read = await layoutsOf(this.services, new Set(wanted))
    this.layouts = new Map([...this.layouts, ...read])
  }

  private async readLists(records: Records): Promise<void> {
    const addresses = everyRecord(records).flatMap(record => (isListed(record) && this.addressOf(record)) || [])
    const { getResults } = remembering(this.services)
    const note = (failure: unknown) => diagnosticLog('The names of places or providers could not be read', failure)
    await Promise.all(
      [...new Set(addresses)].map(async address => {
        const entries = await getResults<Entries[number]>(address).catch(note)
        if (entries) this.lists = new Map([...this.lists, [address, entries]])
      }),
    )
    this.isAwaited = false
  }
}
