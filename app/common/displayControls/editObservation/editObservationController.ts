/*
 * Loads one observation, or all those of an encounter, into a concept set form and saves the
 * corrections to the same encounter. `open` fetches the encounter and picks the editable
 * observations, and the form works on that very list. `save` does nothing until this load has
 * succeeded; it then validates the form, builds a draft with `transactionOf` and hands it to the
 * record made at loading. The flags for edited, saving and saved decide together when the user may
 * save or close.
 */
import type { FormHostServices } from '../../conceptSet/conceptSetServices'
import { ConceptSetForm } from '../../conceptSet/form/conceptSetForm'
import { watchEdits } from '../../conceptSet/sections/edits'
import type { Consultation } from '../../domain/consultation/consultation'
import { consultationMapperOf } from '../../domain/consultation/consultationMapper'
import { ObservationUtil } from '../../domain/obs/observationUtil'
import { ObservationFilter, type ObservationSource, recordOf } from '../../domain/observationFilter'
import { HttpFailure } from '../../page/http/http'
import { Load } from '../../page/load/load'
import { model } from '../../page/model'
import type { EncounterDraft, EncounterTransaction, ObservationRecord } from '../../records/encounter'
import { EncounterRecord } from '../../strategies/recording/encounterRecord'
import { mayGiveUp } from '../../uiHelper/leaving/formQuestions'
import { known } from '../../util/calls/notOnDevice'
import type { DateValue } from '../../util/dates/dateUtil'
import { diagnosticLog } from '../../util/diagnosticLog'
import type { Uses } from '../frame/services'

export interface EditInputs {
  /** Without a `uuid` all observations of the encounter are edited. */
  readonly observation: { readonly encounterUuid: string; readonly uuid?: string }
  readonly conceptSetName: string
  readonly conceptDisplayName: string
}

interface Edit {
  readonly encounter: Consultation
  /** When it was recorded. */
  readonly date: DateValue
  /** The form puts what it edits into this list. */
  readonly editable: ObservationSource[]
  readonly form: ConceptSetForm
  readonly record: EncounterRecord
}

type Services = FormHostServices &
  Uses<'$zanvikTranslate' | 'appService' | 'configurations' | 'encounterService'> &
  Uses<'constants' | 'http' | 'offlineService' | 'uuids'> &
  Uses<'messagingService' | 'navigation' | 'pageEvents' | 'session' | 'spinner'>

/**
 * True if the observation has this uuid itself or holds it at any depth. Applied to the top level,
 * it finds the template around the edited part.
 */
const isOrHolds = (uuid: string) => (observation: ObservationRecord) =>
  ObservationUtil.flattenObsToArray([observation]).some(each => each.uuid === uuid)

/**
 * Copies the tree and puts the edited records in the place of the one with this uuid, leaving the
 * given tree unchanged. With an Ulcer group inside a Chronic Care Review, the review and its other
 * members are copied, and the edited group takes the old one's place without a search inside it.
 * Every copied node gets a list of members, an empty one if it had none.
 */
const replaced = (
  tree: readonly ObservationRecord[],
  uuid: string,
  edited: readonly ObservationRecord[],
): ObservationRecord[] =>
  tree.flatMap(each =>
    each.uuid === uuid ? edited : { ...each, groupMembers: replaced(each.groupMembers ?? [], uuid, edited) },
  )

/** Corrects what a saved encounter holds of one template. */
export class EditObservationController {
  readonly edit = new Load(() => this.open())
  isSaving = false
  isSaved = false
  private isEdited = false
  /** The key of what stopped the last save. The page's messages lie behind a dialog. */
  refusal: string | undefined = undefined

  constructor(
    private readonly services: Services,
    readonly inputs: EditInputs & { readonly onClose?: () => void },
  ) {
    model(this, { services: false, inputs: false, edit: false })
  }

  start(): () => void {
    return watchEdits(
      this,
      () => this.isEdited,
      () => {
        // Nothing sets this back: typing the old value again still counts as an edit, and only a
        // successful save ends `hasUnsaved`.
        this.isEdited = true
      },
    )
  }

  get entered(): object | null {
    return this.edit.value?.form.entered ?? null
  }

  get hasUnsaved(): boolean {
    return this.isEdited && !this.isSaved
  }

  /** Without an encounter, or without its form, there is nothing to save. */
  get hasForm(): boolean {
    return Boolean(this.edit.value?.form.rootObservation)
  }

  /** The page's overlay lies below a dialog: without this, what is entered now, or a file on its way, would be lost. */
  get isBusy(): boolean {
    return this.isSaving || Boolean(this.edit.value?.form.isUploading)
  }

  mayClose(): boolean {
    return !this.isSaving && mayGiveUp(this.services, this)
  }

  async save(): Promise<void> {
    const { messagingService, navigation, spinner } = this.services
    const edit = this.edit.value
    // Validation comes last because it shows a message and emits an event when it fails; a second
    // click during a save returns before that. `isSaved` stops a repeated save while the page is
    // still reloading.
    if (!edit || this.isBusy || this.isSaved || !this.isValid(edit)) return
    this.isSaving = true
    messagingService.clearAll()
    try {
      // Every attempt goes through the record made at loading, so a retry after a lost answer
      // doesn't start with a new one.
      await spinner.forPromise(edit.record.save(this.transactionOf(edit)))
    } catch (failure) {
      diagnosticLog('An edited observation was not saved', failure)
      const needsLogin = failure instanceof HttpFailure && failure.status === 401
      this.refuse(needsLogin ? 'LOGIN_NEEDED_FOR_SAVE_KEY' : 'CLINICAL_SAVE_FAILURE_MESSAGE_KEY')
      return
    } finally {
      this.isSaving = false
    }
    // Set before closing and reloading, so that neither finds unsaved edits to ask about.
    this.isSaved = true
    this.inputs.onClose?.()
    messagingService.showMessage('info', 'CLINICAL_SAVE_SUCCESS_MESSAGE_KEY')
    await navigation.go(navigation.current, { ...navigation.parameters }, { reload: true })
  }

  private isValid({ form }: Edit): boolean {
    const { allow, errorMessage } = form.validateObservationTree()
    if (allow) return true
    this.refuse(errorMessage || 'CLINICAL_FORM_ERRORS_MESSAGE_KEY')
    this.services.pageEvents.emit('event:errorsOnForm')
    return false
  }

  private refuse(reason: string): void {
    this.refusal = reason
    this.services.messagingService.refuse(reason)
  }

  private async open(): Promise<Edit | undefined> {
    const { configurations, encounterService } = this.services
    const { observation, conceptSetName } = this.inputs
    const loaded = known(await encounterService.findByEncounterUuid(observation.encounterUuid))
      .data as EncounterTransaction
    const encounter = consultationMapperOf(configurations).map(loaded)
    const saved = encounter.savedObservations
    // A voided observation counts as gone. Without a uuid the list is copied, because the form
    // adds to the list it is given, and `savedObservations` should stay as loaded.
    const editable = observation.uuid
      ? ObservationUtil.flattenObsToArray(saved).filter(({ uuid, voided }) => uuid === observation.uuid && !voided)
      : [...saved]
    // Somebody else has changed or removed it since the list was drawn.
    if (observation.uuid && !editable.length) return undefined
    // Lists know a value with its abnormal mark by the name of the value, and the encounter by that of their group.
    const concept = observation.uuid ? editable[0]?.concept : undefined
    // The concept of the saved observation decides which form opens. The name from the inputs
    // serves only when the whole encounter is edited.
    const form = new ConceptSetForm(this.services, {
      conceptSetName: concept ? String(concept.name) : conceptSetName,
      conceptSetUuid: concept?.uuid,
      observations: editable,
      patient: { uuid: loaded.patientUuid },
    })
    await form.open()
    // The observation's own time goes first; the encounter's stands in if there is none, or if all
    // observations are edited.
    const date = (observation.uuid && editable[0]?.observationDateTime) || encounter.encounterDateTime
    const record = new EncounterRecord(this.services, { loaded })
    return { encounter, date: date as DateValue, editable, form, record }
  }

  /** Only what was edited: a save leaves alone whatever it doesn't name, orders included. */
  private transactionOf({ encounter, editable }: Edit): EncounterDraft {
    const { uuid } = this.inputs.observation
    const { encounterTypeUuid, context, patientUuid } = encounter.encounter as EncounterTransaction
    const { encounterUuid, encounterDateTime, visitUuid, visitType, locationUuid, providers, savedObservations } =
      encounter
    const edited = editable.map(recordOf)
    // With a uuid the draft holds the whole top-level template around the edited part, its other
    // members as they were loaded. Without one, the edited list is already the top level.
    const observations = uuid ? replaced(savedObservations.filter(isOrHolds(uuid)), uuid, edited) : edited
    return {
      ...{ patientUuid, encounterUuid, encounterDateTime, encounterTypeUuid, context },
      ...{ visitUuid, visitType, locationUuid, providers },
      observations: new ObservationFilter().filter(observations),
      orders: [],
      extensions: {},
    }
  }
}
