/** Forms for tests whose fields fill, rate, hide and lock each other, and somebody who works with them. */
import type { Dice } from '../../../../sandbox/server/hospital/seed'
import type { Container } from './components/Container'
import type { ControlDefinition, FormDefinition, FormObservation } from './contracts'
import { liveRecords } from './helpers/ControlRecordTreeMgr'
import { aForm, aGroup, anAnswer, anObs, aSection } from './testForms'

const LEVELS = ['Low', 'High'].map(anAnswer)
const YES_OR_NO = [
  { name: 'Yes', value: true },
  { name: 'No', value: false },
]

const given: Readonly<Record<string, (dice: Dice) => unknown>> = {
  Numeric: dice => String(dice.number(0, 50)),
  Text: dice => dice.pick(['as told', 'seen', '7']),
  Coded: dice => dice.pick(LEVELS),
  Boolean: dice => dice.pick([true, false]),
  Date: dice => `2026-12-${dice.number(10, 28)}`,
}

/** What one control does to another: "calculated", "level", "dependent", by the weeks until today, locked, and replaced. */
const effects = [
  (target: string, number: number) => `${target}.setValue(has ? (size * ${number}) % 50 : undefined)`,
  (target: string, number: number) => `${target}.setValue(size > ${number} ? 'High' : 'Low')`,
  (target: string, number: number) =>
    `${target}.setHidden(size > ${number}); if (size > ${number}) ${target}.setValue(undefined)`,
  (target: string) => `${target}.setValue(form.getPatient().weeks)`,
  (target: string, number: number) =>
    `${target}.setEnabled(size < ${number}); ${target}.setValue(${target}.getValue() || 3)`,
  (target: string) => `${target}.update({ ...${target}.currentRecord, value: { value: String(size) } })`,
]

function aScript(dice: Dice, own: number, last: number): string {
  const lines = Array.from({ length: dice.number(1, 2) }, () =>
    dice.pick(effects)(`form.getById(${dice.number(Math.min(own + 1, last), last)})`, dice.number(2, 40)),
  )
  return `form => {
    const value = form.getById(${own}).getValue(), has = value !== undefined
    const size = Number(value) || String(value).length
    ${lines.join('\n')}
  }`
}

export function aRandomForm(dice: Dice): FormDefinition {
  const last = dice.number(4, 8)
  const fields = Array.from({ length: last }, (_, index): ControlDefinition => {
    const datatype = dice.pick(['Numeric', 'Numeric', 'Text', 'Coded', 'Boolean', 'Date'])
    return anObs(index + 1, datatype, {
      flags: { addMore: dice.chance(0.2), multiSelect: dice.chance(0.3), mandatory: dice.chance(0.2) },
      options: datatype === 'Boolean' ? YES_OR_NO : undefined,
      concept: { answers: datatype === 'Coded' ? LEVELS : undefined },
      events: dice.chance(0.7) ? { onValueChange: aScript(dice, index + 1, last) } : undefined,
    })
  })
  const inside = fields.splice(dice.number(0, 2), dice.number(0, 3))
  const container = dice.pick([aSection, aGroup])(20, inside, { addMore: dice.chance(0.5) })
  return aForm([...fields, container], dice.chance(0.5) ? aScript(dice, dice.number(1, last), last) : undefined)
}

/** Enters, corrects and clears something in the fields that are shown. */
export function workWith(container: Container, dice: Dice): void {
  const { onValueChanged, onControlAdd, onControlRemove } = container.getState().form
  for (let step = dice.number(1, 6); step > 0; step--) {
    const shown = liveRecords(container.getState().data).filter(({ hidden, enabled }) => !hidden && enabled)
    if (!shown.length) return
    const { control, key, showAddMore } = dice.pick(shown)
    if (showAddMore && dice.chance(0.2)) dice.pick([onControlAdd, onControlRemove])(key)
    else if (control?.type === 'obsControl') {
      const value = dice.chance(0.3) ? undefined : given[control.concept?.datatype ?? '']?.(dice)
      onValueChanged(key, {
        value: control.properties.multiSelect && control.concept?.answers ? [value ?? []].flat() : value,
      })
    }
  }
}

/** The observations as the server answers them: each with an identifier, numbers as such, and none that is voided. */
export const afterSave = (observations: readonly FormObservation[]): FormObservation[] =>
  observations
    .filter(({ voided }) => !voided)
    .map(({ uuid = crypto.randomUUID(), value, groupMembers, inactive: _, ...rest }) => ({
      ...rest,
      uuid,
      value: rest.concept?.datatype === 'Numeric' ? Number(value) : value,
      groupMembers: groupMembers && afterSave(groupMembers),
    }))
