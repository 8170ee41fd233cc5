import type { Ref } from 'react'
import { patternOf } from '../../util/text/patterns'
import { asSeen } from '../../util/text/text'

interface FieldRule {
  readonly pattern: string
  readonly errorMessage?: string
}

/** What the implementation demands of fields, by field id. */
export type FieldValidation = Readonly<Record<string, FieldRule>>

interface Demands {
  readonly required?: boolean
  /** The form that a text must have. */
  readonly rule?: FieldRule | null
  /** What the input is for, unless a rule says it. */
  readonly title?: string
  readonly ref?: Ref<HTMLInputElement>
}

const INVALID = 'Please enter a valid detail'
/** What the server keeps of a name, an identifier or an attribute. */
const LONGEST_TEXT = 50

/** Give it as the `ref` of a control: its form is refused with the message while the condition does not hold. */
export const validateOn =
  (condition: unknown, message = INVALID) =>
  (control: HTMLInputElement | HTMLSelectElement | null): void =>
    control?.setCustomValidity(condition ? '' : message)

/** The browser's own sentence, in the language of its menus. */
const browserSays = (attributes: Readonly<Record<string, unknown>>): string =>
  Object.assign(document.createElement('input'), attributes).validationMessage || INVALID

function hand(input: HTMLInputElement | null, ref: Demands['ref']): void {
  if (typeof ref === 'function') ref(input)
  else if (ref) ref.current = input
}

/**
 * What stands against a typed text: blanks fill no required field, and a form may be configured. It is judged as it is
 * saved, without the blank that a tablet's keyboard puts after a word. The browser itself would test only patterns that
 * its newest rules can read. An empty text is left to it.
 */
export function objectionTo(text: unknown, { required, rule }: Demands): string | undefined {
  const typed = String(text ?? '')
  const saved = asSeen(typed).trimEnd()
  if (!saved) return typed && required ? browserSays({ required: true }) : undefined
  if (!rule || patternOf(rule.pattern)?.test(saved) !== false) return undefined
  return rule.errorMessage || browserSays({ pattern: 'a', value: 'b' })
}

/** Attributes of a text input of which something is demanded. */
export function textDemands(text: unknown, demands: Demands) {
  const objection = objectionTo(text, demands)
  return {
    required: demands.required,
    title: demands.rule?.errorMessage ?? demands.title,
    type: 'text',
    maxLength: LONGEST_TEXT,
    ref: (input: HTMLInputElement | null) => {
      validateOn(!objection, objection)(input)
      hand(input, demands.ref)
    },
  }
}
