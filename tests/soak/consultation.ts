/** What a clinician does to the encounter on the screen, and the record in which the screens save that. */

import { replacementOf, stopOf } from '../../app/common/domain/merge/drugs/drugOrderChanges'
import { withdrawalOf } from '../../app/common/domain/merge/testOrders'
import { Order } from '../../app/common/domain/orders/order'
import type { EncounterDraft, ObservationRecord } from '../../app/common/records/encounter'
import { conceptUuid } from '../../sandbox/server/hospital/dictionary'
import { drugs } from '../../sandbox/server/hospital/ordering/pharmacy'
import type { Dice } from '../../sandbox/server/hospital/seed'
import { diagnosisKey, drugKey, fullNoteOf, standing, subjectOf, unvoided } from './facts'
import type { Change } from './ledger'
import { partsOf } from './parts'

interface Entry extends Change {
  readonly lists: Pick<EncounterDraft, 'observations' | 'zanvikDiagnoses' | 'drugOrders' | 'orders'>
}

type Enter = (shown: EncounterDraft, dice: Dice, change: number, choices: Choices) => Entry | undefined

const concept = (name: string) => ({ uuid: conceptUuid(name), name })
const TAKEN_BACK = 0.3

const FORM = concept('History and Examination')
const IN_THE_FORM = ['History Notes', 'Examination Notes'].map(concept)
const all = {
  questions: [...IN_THE_FORM, ...['Allergies', 'Advice Given'].map(concept)],
  diagnoses: [
    { codedAnswer: { uuid: conceptUuid('Fever') } },
    ...['Tired', 'Thin'].map(freeTextAnswer => ({ codedAnswer: {}, freeTextAnswer })),
  ],
  /** The invented past prescribes tablets only, so these meet no older prescription. */
  drugs: [
    { drugNonCoded: 'Ginger tea' },
    ...drugs.filter(({ form }) => form === 'Injection').map(({ uuid }) => ({ drug: { uuid } })),
  ],
  tests: ['Haemoglobin', 'Urea', 'X-Ray Chest'].map(concept),
}

/** What somebody asks, finds, gives and orders. */
export type Choices = typeof all

const everySecond = <T>(entries: readonly T[], first: number) => entries.filter((_, place) => place % 2 === first)

const halfFrom = (first: number): Choices => ({
  questions: everySecond(all.questions, first),
  diagnoses: everySecond(all.diagnoses, first),
  drugs: everySecond(all.drugs, first),
  tests: everySecond(all.tests, first),
})

/**
 * Two windows write about the same patients, but never about the same thing: nobody could say which of them is right.
 */
export const [ofFirstWindow, ofSecondWindow] = [halfFrom(0), halfFrom(1)]

const sameConcept = (wanted: { readonly uuid: string }) => (entry: Pick<ObservationRecord, 'concept'>) =>
  entry.concept.uuid === wanted.uuid

/** A form is saved with all its observations; a cleared one is voided. */
const observe: Enter = (shown, dice, change, { questions }) => {
  const question = dice.pick(questions)
  const shownOnes = unvoided(shown.observations)
  // Two windows may each have begun one.
  const forms = shownOnes.filter(sameConcept(FORM))
  const form: ObservationRecord | undefined = IN_THE_FORM.includes(question)
    ? (forms.find(({ groupMembers }) => unvoided(groupMembers).some(sameConcept(question))) ??
      forms[0] ?? { concept: FORM })
    : undefined
  const siblings = form ? unvoided(form.groupMembers) : shownOnes
  const old = siblings.find(sameConcept(question))
  const voided = old !== undefined && dice.chance(TAKEN_BACK)
  const changed = [
    ...siblings.filter(each => each !== old),
    {
      concept: question,
      ...old,
      ...(voided ? { voided } : { value: fullNoteOf(change), ...partsOf.observation(change) }),
    },
  ]
  const observations = form ? [...shownOnes.filter(each => each !== form), { ...form, groupMembers: changed }] : changed
  return {
    subject: subjectOf(shown.patientUuid, 'observation', question.uuid),
    change: voided ? undefined : change,
    lists: { observations },
  }
}

const diagnose: Enter = (shown, dice, change, { diagnoses }) => {
  const answer = dice.pick(diagnoses)
  const old = unvoided(shown.zanvikDiagnoses).find(each => diagnosisKey(each) === diagnosisKey(answer))
  const voided = old !== undefined && dice.chance(TAKEN_BACK)
  const entered = { ...(old ?? { ...answer, existingObs: null }), ...partsOf.diagnosis(change) }
  const zanvikDiagnoses = [{ ...entered, diagnosisDateTime: null, comments: fullNoteOf(change), voided }]
  return {
    subject: subjectOf(shown.patientUuid, 'diagnosis', diagnosisKey(answer)),
    change: voided ? undefined : change,
    lists: { zanvikDiagnoses },
  }
}

/** A prescription is corrected or stopped as the screen shows it, sent or not. */
const prescribe: Enter = (shown, dice, change, choices) => {
  const medicine = dice.pick(choices.drugs)
  const old = standing(shown.drugOrders).find(each => drugKey(each) === drugKey(medicine))
  const isStopped = old !== undefined && dice.chance(TAKEN_BACK)
  const order = { ...medicine, ...partsOf.drug(change), commentToFulfiller: fullNoteOf(change) }
  return {
    subject: subjectOf(shown.patientUuid, 'drug', drugKey(medicine)),
    change: isStopped ? undefined : change,
    lists: { drugOrders: [!old ? order : isStopped ? stopOf(old, {}) : replacementOf(old, order)] },
  }
}

/** A consultation names every test order that has no identifier yet, as a new one. */
const unsentTests = (shown: EncounterDraft) =>
  standing(shown.orders)
    .filter(({ uuid }) => !uuid)
    .map(({ concept, commentToFulfiller }) => ({ concept, commentToFulfiller }))

const orderTest: Enter = (shown, dice, change, { tests }) => {
  const test = dice.pick(tests)
  const old = standing(shown.orders).find(sameConcept(test))
  const isWithdrawn = old !== undefined && dice.chance(TAKEN_BACK)
  const noted = { concept: test, commentToFulfiller: fullNoteOf(change) }
  const ofSent = old?.uuid && (isWithdrawn ? Order.discontinue(old) : Order.revise({ ...old, ...noted }))
  const own = ofSent || (isWithdrawn ? withdrawalOf(old) : noted)
  const orders = [...unsentTests(shown).filter(each => !sameConcept(test)(each)), own]
  return {
    subject: subjectOf(shown.patientUuid, 'test', test.uuid),
    change: isWithdrawn ? undefined : change,
    lists: { orders },
  }
}

/** A save of the consultation or, now and then, of the registration visit page, which knows observations only. */
export function fillIn(
  shown: EncounterDraft,
  dice: Dice,
  change: number,
  choices: Choices,
): { draft: EncounterDraft; changes: readonly Change[] } {
  const { patientUuid, encounterUuid, visitUuid } = shown
  const isConsultation = dice.chance(0.85)
  const boards = isConsultation ? [observe, diagnose, prescribe, orderTest].filter(() => dice.chance(0.55)) : [observe]
  const entries = boards.flatMap(enter => enter(shown, dice, change, choices) ?? [])
  const untouched = isConsultation
    ? { observations: unvoided(shown.observations), zanvikDiagnoses: [], orders: unsentTests(shown) }
    : { orders: [] }
  const draft = Object.assign(
    { patientUuid, encounterUuid, visitUuid, drugOrders: [] },
    untouched,
    ...entries.map(({ lists }) => lists),
  )
  return { draft, changes: entries }
}
