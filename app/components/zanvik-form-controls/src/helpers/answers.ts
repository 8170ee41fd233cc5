import type { Answer, ControlDefinition } from '../contracts'

type Choices = Pick<ControlDefinition, 'options' | 'concept'>

/** What a control offers: its own options win over the answers of its concept. */
export const answersOf = ({ options, concept }: Choices): readonly Answer[] => options ?? concept?.answers ?? []

const isAnswer = (value: unknown): value is Answer => typeof value === 'object' && value !== null

/** The answers that a value holds, be it none, one or a list. */
export const answersIn = (value: unknown): Answer[] => [value].flat().filter(isAnswer)

/** A stored answer as the control offers it; one that is no longer on offer stays as it was stored. */
export const asOffered = (control: Choices, stored: Answer): Answer =>
  answersOf(control).find(({ uuid }) => uuid === stored.uuid) ?? stored

/** The untranslated text that a person reads. */
export const nameOf = ({ name, displayString }: Answer): string =>
  (typeof name === 'string' ? name : name?.display) ?? displayString ?? ''
