import type { DisplayEntry } from '../../domain/obs/observation'
import { Load } from '../../page/load/load'
import type { ObservationRecord } from '../../records/encounter'
import { known } from '../../util/calls/notOnDevice'
import type { Details } from '../frame/ControlCard'
import { conceptDisplays, type Uses } from '../frame/services'
import { displayEntries, inScope, leaveOut, sameName } from './displayEntries'
import { type FormSource, formHierarchyService } from './formHierarchyService'
import { FormsOfFindings } from './formsOfFindings'
import { GroupingFunctions } from './groupingFunctions'

export interface ObservationConfig {
  readonly observationUuid?: string
  readonly encounterUuid?: string
  readonly conceptNames?: readonly string[]
  readonly scope?: string
  readonly numberOfVisits?: number
  readonly obsIgnoreList?: readonly string[]
  readonly persistOrderOfConcepts?: boolean
  readonly showGroupDateTime?: boolean
  readonly showDetailsButton?: boolean
}

export interface ObservationInputs {
  readonly patient: { readonly uuid: string }
  readonly config?: ObservationConfig | null
  readonly visitUuid?: string | null
  readonly enrollment?: string | null
  /** Shown as they are, in place of any that could be fetched. */
  readonly observations?: readonly ObservationRecord[] | null
  /** A text or its key. */
  readonly sectionTitle?: string
  /** Said when there are no observations. */
  readonly message?: string
  readonly accessImpression?: boolean
  /** Concepts that the whole page leaves out, unless the control names them itself. */
  readonly obsIgnoreList?: readonly string[]
  readonly details?: Details
}

type Services = FormSource &
  Uses<'$zanvikTranslate' | 'appService' | 'constants' | 'http' | 'observationsService' | 'session'>

export class ObservationController {
  readonly records = new Load(
    () => this.load(),
    records => this.entriesOf(records).length === 0,
  )
  readonly concepts
  private readonly forms: FormsOfFindings

  constructor(
    private readonly services: Services,
    readonly inputs: ObservationInputs,
  ) {
    this.forms = new FormsOfFindings(services)
    const { conceptNames = [] } = this.config
    const unanswered = () => {
      const found = this.entriesOf(this.records.value ?? [])
      return conceptNames.filter(name => !found.some(({ concept }) => sameName(name, concept.name)))
    }
    this.concepts = { settings: conceptNames, unanswered }
  }

  get config(): ObservationConfig {
    return this.inputs.config ?? {}
  }

  /** None where all visits are searched, or others than the latest. */
  get latestVisits(): number | undefined {
    const { observationUuid, encounterUuid, numberOfVisits } = this.config
    const { enrollment, observations, visitUuid } = this.inputs
    return observations || observationUuid || encounterUuid || enrollment || visitUuid
      ? undefined
      : (numberOfVisits ?? 1)
  }

  /** Arranged by what is known of their forms by now. */
  groupsOf(records: readonly ObservationRecord[]) {
    const entries = this.entriesOf(this.forms.named(records))
    const { groupByEncounterDate, persistOrderOfConceptNames } = GroupingFunctions
    const { conceptNames = [], persistOrderOfConcepts } = this.config
    const placeOf = ({ concept }: DisplayEntry) => conceptNames.findIndex(name => sameName(name, concept.name))
    // A server answers visit by visit.
    const groups = persistOrderOfConcepts
      ? persistOrderOfConceptNames(entries.toSorted((a, b) => placeOf(a) - placeOf(b)))
      : groupByEncounterDate(entries)
    return formHierarchyService.build(groups, this.forms.layouts)
  }

  private entriesOf(records: readonly ObservationRecord[]): DisplayEntry[] {
    const { conceptNames } = this.config
    return displayEntries(records, conceptDisplays(this.services)).filter(
      ({ concept }) => !conceptNames?.length || conceptNames.some(name => sameName(name, concept.name)),
    )
  }

  private async load(): Promise<readonly ObservationRecord[]> {
    const records = this.inputs.observations ?? (await this.fetch())
    await this.forms.read(records)
    return records
  }

  private async fetch(): Promise<readonly ObservationRecord[]> {
    const { data } = known(await this.ask())
    const records = ([data].flat() as Partial<ObservationRecord>[]).filter((each): each is ObservationRecord =>
      Boolean(each?.concept),
    )
    return leaveOut(inScope(records, this.config.scope), this.ignored)
  }

  /** A device's store leaves nothing out, and a server only whole groups. */
  private get ignored(): readonly string[] {
    const { conceptNames = [], obsIgnoreList = [] } = this.config
    const isNamed = (name: string) => conceptNames.some(own => sameName(own, name))
    return [...obsIgnoreList, ...(this.inputs.obsIgnoreList ?? []).filter(name => !isNamed(name))]
  }

  private ask() {
    const { observationsService: source } = this.services
    const { patient, visitUuid, enrollment } = this.inputs
    const { observationUuid, encounterUuid, conceptNames = [], scope } = this.config
    if (observationUuid) return source.getByUuid(observationUuid)
    if (encounterUuid) return source.fetchForEncounter(encounterUuid, conceptNames)
    if (enrollment) return source.fetchForPatientProgram(enrollment, conceptNames, scope)
    const range = { visitUuid, numberOfVisits: this.latestVisits, scope }
    return source.find({ patientUuid: patient.uuid, conceptNames, ...range, obsIgnoreList: this.ignored })
  }
}
