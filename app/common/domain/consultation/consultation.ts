import { observableRef } from 'mobx'
import { model } from '../../page/model'
import type { NamedRecord } from '../../records/common'
import type {
  DispositionRecord,
  DrugOrderRecord,
  EncounterTransaction,
  ObservationRecord,
  TestOrderRecord,
} from '../../records/encounter'
import type { Diagnosis } from '../diagnosis'
import type { EmptyEncounter } from '../emptyEncounter'
import type { ObservationSource } from '../observationFilter'
import type { DrugOrderViewModel } from '../orders/drugs/drugOrderViewModel'
import type { Prescriptions } from '../orders/drugs/prescriptions'
import type { LabResult } from './labResult'
import type { Note } from './note'
import { Notifier } from './notifier'
import type { Specimen } from './specimen'
import type { TestOrder } from './testOrder'

/** A stored encounter, or the empty one of a patient who has none. */
export type LoadedEncounter = Partial<EncounterTransaction> | EmptyEncounter

/** What a save reads of an observation template. */
export interface TemplateSection {
  /** Copies of one template share it. */
  readonly id: string
  /** The name of its concept, or of its data-defined form. */
  readonly conceptName: string
  readonly observations: readonly ObservationSource[]
}

export interface FormSection extends TemplateSection {
  /** "active" for the one that is open, or is to be opened. */
  klass: string
  /** There from the moment when the form is first shown. */
  readonly component?: {
    /** A chosen file is not at the server yet. */
    readonly isUploading: boolean
    getValue(): { readonly observations: readonly object[]; readonly errors?: readonly unknown[] }
    /** Opens what hides them. */
    showErrors(): void
  } | null
}

/** What is read from an encounter's lists. */
interface Contents {
  readonly consultationNotes: readonly Note[]
  readonly labOrderNotes: readonly Note[]
  readonly observations: ObservationRecord[]
  readonly orders: TestOrder[]
  readonly investigations: readonly TestOrderRecord[]
  readonly labResults: readonly LabResult[]
  readonly treatmentDrugs: DrugOrderViewModel[]
  readonly specimens: readonly Specimen[] | undefined
}

/** What all boards of a patient edit together, from the opening of an encounter to its next save. */
export class Consultation implements Prescriptions {
  /** Empty until the first save. */
  encounterUuid: string | null | undefined
  encounterDateTime: EncounterTransaction['encounterDateTime']
  readonly patientUuid: string | null | undefined
  readonly visitUuid: string | null | undefined
  readonly visitType: string | null | undefined
  readonly visitTypeUuid: string | null | undefined
  readonly locationUuid: string | null | undefined
  readonly providers: readonly NamedRecord[]

  /** As they were loaded, without the notes. */
  readonly savedObservations: readonly ObservationRecord[]
  /** The saved ones, until the templates hand in theirs before a save. */
  observations: ObservationSource[]
  /** One to write, or all that stand: two screens may each have written one. */
  readonly consultationNotes: readonly Note[]
  readonly labOrderNotes: readonly Note[]
  selectedObsTemplates: TemplateSection[] = []
  /** Absent as long as the templates have not been looked at. */
  observationForms: readonly FormSection[] | undefined = undefined
  /** The template that was shown last, in this consultation or before the save that has led to it. */
  shownLast: TemplateSection | undefined = undefined
  searchParameter = ''

  newlyAddedDiagnoses: Diagnosis[] = []
  savedDiagnosesFromCurrentEncounter: Diagnosis[] = []
  pastDiagnoses: Diagnosis[] = []
  /** The two lists of saved diagnoses are empty only because they could not be read. */
  lacksSavedDiagnoses = false

  disposition: DispositionRecord | null | undefined
  readonly orders: TestOrder[]
  /** The encounter's test orders as they were loaded, ended ones included. */
  readonly investigations: readonly TestOrderRecord[]
  readonly labResults: readonly LabResult[]
  newlyAddedSpecimens: Specimen[] = []
  readonly extensions: { readonly mdrtbSpecimen?: readonly Specimen[] }

  readonly treatmentDrugs: DrugOrderViewModel[]
  newlyAddedTabTreatments: Prescriptions['newlyAddedTabTreatments'] = {}
  activeAndScheduledDrugOrders: DrugOrderViewModel[] = []
  newlyAddedTreatments: DrugOrderViewModel[] = []
  discontinuedDrugs: DrugOrderViewModel[] = []
  removableDrugs: DrugOrderRecord[] = []
  drugOrdersWithUpdatedOrderAttributes: Readonly<Record<string, DrugOrderViewModel>> = {}

  preSaveHandler = new Notifier()
  postSaveHandler = new Notifier()
  /** It holds something that would be lost. */
  isEdited = false
  /** A save has got no answer, and the server may have stored it. */
  isSaveInDoubt = false

  constructor(
    readonly encounter: LoadedEncounter,
    contents: Contents,
  ) {
    this.encounterUuid = encounter.encounterUuid
    this.encounterDateTime = encounter.encounterDateTime
    this.patientUuid = encounter.patientUuid
    this.visitUuid = encounter.visitUuid
    this.visitType = encounter.visitType
    this.visitTypeUuid = encounter.visitTypeUuid as string | undefined
    this.locationUuid = encounter.locationUuid as string | undefined
    this.providers = encounter.providers ?? []
    this.disposition = encounter.disposition
    this.savedObservations = contents.observations
    this.observations = contents.observations
    this.consultationNotes = contents.consultationNotes
    this.labOrderNotes = contents.labOrderNotes
    this.orders = contents.orders
    this.investigations = contents.investigations
    this.labResults = contents.labResults
    this.treatmentDrugs = contents.treatmentDrugs
    this.extensions = { mdrtbSpecimen: contents.specimens }
    model(this, { providers: false, savedObservations: false, investigations: false, observationForms: observableRef })
  }

  get lastvisited(): string | undefined {
    return this.shownLast?.id
  }

  get consultationNote(): Note {
    return this.consultationNotes[0] as Note
  }

  get labOrderNote(): Note {
    return this.labOrderNotes[0] as Note
  }

  /** Whether there is a test that a note for the laboratory could be about. */
  get hasTests(): boolean {
    return this.orders.some(order => order.isStanding)
  }

  markEdited(): void {
    this.isEdited = true
  }

  /** The notes for the laboratory go with the last test, and saved ones come back with the next. */
  followTests(): void {
    for (const note of this.labOrderNotes)
      if (note.uuid) note.voided = !this.hasTests
      else if (!this.hasTests) note.value = undefined
    this.markEdited()
  }
}
