import { model } from '../page/model'
import type { NamedRecord } from '../records/common'
import type { DiagnosisRecord } from '../records/encounter'
import { recordNames } from '../util/constants/constants'

/** The empty text in a row that nobody has typed in. */
type CodedAnswer = NonNullable<DiagnosisRecord['codedAnswer']> | ''

/** A diagnosis as a clinician enters, changes and reads it. */
export class Diagnosis {
  conceptName?: string
  isNonCodedAnswer = false
  firstDiagnosis: Diagnosis | null = null
  latestDiagnosis?: Diagnosis | null
  comments = ''
  encounterUuid?: string
  /** The observation of an earlier encounter that this diagnosis changes. */
  previousObs?: string | null
  inCurrentEncounter?: boolean
  diagnosisStatusValue: string | null = null
  diagnosisStatusConcept: { readonly name?: string } | null = null
  declare readonly revised?: boolean
  declare readonly creatorName?: string
  declare readonly providers?: readonly NamedRecord[]
  /** A saved one has been changed since it was loaded. */
  isDirty = false
  /** Its line for changes is open. */
  show = false
  showComments = false

  constructor(
    public codedAnswer?: CodedAnswer | null,
    public order?: string,
    public certainty?: string,
    public existingObs?: string | null,
    public freeTextAnswer?: string | null,
    public diagnosisDateTime?: DiagnosisRecord['diagnosisDateTime'],
    public voided?: boolean,
  ) {
    if (codedAnswer) this.conceptName = codedAnswer.name
    model(this)
  }

  /** The text that marks a diagnosis as ruled out, null for one that stands. */
  get diagnosisStatus(): string | null {
    return this.diagnosisStatusValue
  }

  set diagnosisStatus(status: string | null | undefined) {
    this.diagnosisStatusValue = status || null
    this.diagnosisStatusConcept = status ? { name: recordNames.ruledOutdiagnosisStatus } : null
  }

  private get answer() {
    return this.codedAnswer || undefined
  }

  getDisplayName(): string | undefined {
    return this.freeTextAnswer || (this.answer?.shortName as string | undefined) || this.answer?.name
  }

  isPrimary(): boolean {
    return this.order === 'PRIMARY'
  }

  isSecondary(): boolean {
    return this.order === 'SECONDARY'
  }

  answerNotFilled(): boolean {
    return !this.answer?.name
  }

  /** A typed name counts once it was chosen from the list or accepted as free text. */
  isValidAnswer(): boolean {
    return this.answerNotFilled() || Boolean(this.answer?.uuid) || this.isNonCodedAnswer
  }

  isValidOrder(): boolean {
    return this.answerNotFilled() || Boolean(this.order)
  }

  isValidCertainty(): boolean {
    return this.answerNotFilled() || Boolean(this.certainty)
  }

  isEmpty(): boolean {
    return !this.getDisplayName()
  }

  /** A name that is edited no longer means the concept that was chosen. */
  clearCodedAnswerUuid(): void {
    this.codedAnswer = { ...this.answer, uuid: undefined }
  }

  setAsNonCodedAnswer(): void {
    this.isNonCodedAnswer = !this.isNonCodedAnswer
  }

  toRecord(): DiagnosisRecord {
    const revisions = {
      firstDiagnosis: this.firstDiagnosis?.toRecord() ?? null,
      latestDiagnosis: this.latestDiagnosis?.toRecord() ?? null,
    }
    const { isDirty: _, show: __, showComments: ___, ...fields } = this
    return {
      ...fields,
      ...revisions,
      codedAnswer: this.answer ?? null,
      diagnosisStatus: this.diagnosisStatus,
    } as unknown as DiagnosisRecord
  }
}
