import type { DisplayEntry } from '../../domain/obs/observation'
import { DEFAULT_PATIENCE } from '../../page/http/http'
import { Load } from '../../page/load/load'
import type { ObservationRecord } from '../../records/encounter'
import { known } from '../../util/calls/notOnDevice'
import { pause } from '../../util/calls/pause'
import type { Details } from '../frame/ControlCard'
import { conceptDisplays, type Uses } from '../frame/services'
import { displayEntries, inScope, leaveOut, sameName } from './displayEntries'
import { type FormSource, formHierarchyService } from './formHierarchyService'
import { GroupingFunctions } from './groupingFunctions'
import { PATIENCE, withListedNames } from './listedEntries'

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

const NO_FORMS: FormSource['formService'] = {
  getAllForms: async () => ({ data: [] }),
  getFormDetail: async () => ({ data: null }),
}

export class ObservationController {
  readonly groups = new Load(() => this.loadGroups())
  readonly concepts
  private found: readonly DisplayEntry[] = []

  constructor(
    private readonly services: Services,
    readonly inputs: ObservationInputs,
  ) {
    const { conceptNames } = this.config
    const isFound = (name: string) => this.found.some(({ concept }) => sameName(name, concept.name))
    this.concepts = { settings: conceptNames, unanswered: () => (conceptNames ?? []).filter(name => !isFound(name)) }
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

  /**
   * Findings don't wait long for their forms, which arrange them later. On paper they do: without the name of a section it
   * would not say which eye is meant.
   */
  private async loadGroups() {
    const records = this.inputs.observations ?? (await this.fetch())
    const whole = this.groupsOf(records, this.services)
    const isLate = pause(this.services.session.isBeingPrinted ? DEFAULT_PATIENCE : PATIENCE).then(() => true)
    if (!(await Promise.race([whole.then(() => false), isLate]))) return whole
    const first = await this.groupsOf(records, Object.create(this.services, { formService: { value: NO_FORMS } }))
    void whole.then(arranged => {
      if (this.groups.value === first) this.groups.value = arranged
    })
    return first
  }

  private async groupsOf(records: readonly ObservationRecord[], services: Services) {
    const { conceptNames, persistOrderOfConcepts } = this.config
    const named = await withListedNames(services, records)
    const entries = displayEntries(named, conceptDisplays(services)).filter(
      ({ concept }) => !conceptNames?.length || conceptNames.some(name => sameName(name, concept.name)),
    )
    const { groupByEncounterDate, persistOrderOfConceptNames } = GroupingFunctions
    this.found = entries
    const placeOf = ({ concept }: DisplayEntry) => conceptNames?.findIndex(name => sameName(name, concept.name)) ?? 0
    // A server answers visit by visit.
    const groups = persistOrderOfConcepts
      ? persistOrderOfConceptNames(entries.toSorted((a, b) => placeOf(a) - placeOf(b)))
      : groupByEncounterDate(entries)
    return formHierarchyService.build(services, groups)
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
