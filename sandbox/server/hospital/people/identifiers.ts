/*
 * Settles which identifiers a patient has after a save. What was sent is laid over what is stored,
 * one identifier for each type; missing texts are drawn from a numbered source, and each text to
 * be kept is checked against its present owner. Nothing is stored here: the caller has to write
 * the finished record to the patients before its identifiers count as taken.
 */
import type { PatientIdentifier, PatientRecord } from '../../../../app/common/records/patient'
import { InvalidSubmission, Refusal, withinLimit } from '../../http/answers'
import { identifierTypes } from '../registry'
import { uuidOf } from '../seed'
import { identifierRecord } from './patientRecord'
import type { Patients } from './patients'

const sources = identifierTypes.flatMap(type => type.identifierSources)

/** Gives out numbers, and sees to it that nobody gets one that somebody else has. */
export class Identifiers {
  /**
   * The last number drawn, by source uuid. A source without an entry starts at 700001.
   */
  private readonly last = new Map<string, number>()

  constructor(private readonly patients: Patients) {}

  private next(sourceUuid: string): string {
    const source = sources.find(({ uuid }) => uuid === sourceUuid)
    if (!source) throw new Refusal(400, `There is no identifier source ${sourceUuid}`)
    // Numbers that already have an owner are skipped. The counter moves before the check, so a
    // drawn number is never tried again, even if the save fails later and leaves a gap.
    for (;;) {
      const number = (this.last.get(sourceUuid) ?? 700_000) + 1
      this.last.set(sourceUuid, number)
      const identifier = `${source.prefix}${number}`
      if (!this.patients.ownerOf(identifier)) return identifier
    }
  }

  /**
   * The text that was sent wins, then the stored one of that type, and only then a new number, so
   * saving a patient again without a text uses up no number.
   */
  private textOf(sent: PatientIdentifier, known: PatientIdentifier | undefined): string | undefined {
    if (sent.identifier) return sent.identifier
    return known?.identifier ?? (sent.identifierSourceUuid ? this.next(sent.identifierSourceUuid) : undefined)
  }

  /**
   * The identifiers of a patient after a save, the preferred one first. A type that was sent without a text gets one from
   * its source.
   */
  settle(uuid: string, sent: readonly PatientIdentifier[], stored: PatientRecord | undefined): PatientIdentifier[] {
    // Keyed by type, so types that were not sent stay as they were, and of two sent entries with
    // one type the later wins.
    const kept = new Map((stored?.identifiers ?? []).map(identifier => [typeOf(identifier), identifier]))
    for (const entry of sent) {
      const type = typeOf(entry)
      if (!identifierTypes.some(known => known.uuid === type))
        throw new Refusal(400, `There is no identifier type ${type}`)
      const known = kept.get(type)
      const text = this.textOf(entry, known)
      withinLimit(text, 'identifier')
      if (entry.voided) kept.delete(type)
      else if (text) {
        // Finding the patient as the owner is normal, since an unchanged identifier is sent again
        // with each save.
        const owner = this.patients.ownerOf(text)
        if (owner && owner !== uuid) throw new Refusal(409, `Identifier ${text} is already in use by another patient`)
        // A changed text keeps the uuid of the stored identifier; a new one gets a uuid derived
        // from type and patient.
        kept.set(type, identifierRecord(known?.uuid ?? uuidOf(`identifier ${type}`, uuid), type, text))
      }
    }
    if (!kept.size) throw new InvalidSubmission('Patient must have at least one identifier')
    return [...kept.values()].sort((one, other) => Number(other.preferred) - Number(one.preferred))
  }
}

/**
 * The type comes as a bare uuid or as an object holding one. Both give the same key, so a sent
 * entry finds its stored counterpart.
 */
const typeOf = ({ identifierType }: PatientIdentifier): string =>
  typeof identifierType === 'string' ? identifierType : (identifierType?.uuid ?? '')
