import { act } from '@testing-library/react'
import type { ComponentType } from 'react'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { Dice } from '../../../../sandbox/server/hospital/seed'
import { Scripts } from '../../../common/page/scripts/scripts'
import { Container } from './components/Container'
import type { FormDefinition, FormObservation } from './contracts'
import { publishFormControls } from './published/formControls'
import { renderWithControls, unMountForm } from './published/formRenderer'
import { publishPageFunctions } from './published/pageFunctions'
import { componentStore } from './registry'
import { aHost } from './testForms'
import { afterSave, aRandomForm, workWith } from './testRandomForms'

/** More are tried by hand: `RANDOM_FORMS=10000 npx vitest run reopening`. */
const { RANDOM_FORMS = '15' } = process.env

const scripts = new Scripts()
type Open = (form: FormDefinition, observations: readonly FormObservation[], patient: object) => Container

const inTheApp: Open = (metadata, observations, patient) =>
  new Container(aHost(scripts), { metadata, observations, patient })

const onOtherPages: Open = (form, observations, patient) => {
  unMountForm(document.getElementById('form'))
  document.body.innerHTML = '<div id="form"></div>'
  const container = renderWithControls(form, observations, 'form', false, patient)
  act(() => {})
  return container
}

beforeAll(async () => {
  await scripts.ready()
})
beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())

/** What is recorded, whatever the order. Numbers are the same as their texts. */
const recorded = (observations: readonly FormObservation[]): string[] =>
  observations
    .map(({ formFieldPath, value, uuid, voided, comment, groupMembers = [] }) => {
      const own = typeof value === 'object' ? value : value?.toString()
      return JSON.stringify([formFieldPath, own, uuid, voided, comment, recorded(groupMembers)])
    })
    .sort()

function expectNoDifference(open: Open, seed: number): void {
  const dice = new Dice('form', seed)
  const form = aRandomForm(dice)
  let observations: readonly FormObservation[] = []
  for (let visit = 1; visit <= 3; visit++) {
    const opened = open(form, observations, { weeks: visit * 10 })
    const before = recorded(observations)
    // Of a form of which nothing was recorded, nobody knows that it was ever opened.
    if (before.length)
      expect(recorded(opened.getValue().observations), `form ${seed}, opening ${visit}`).toEqual(before)
    act(() => workWith(opened, dice))
    const closed = opened.getValue().observations
    observations = dice.chance(0.5) ? closed : afterSave(closed)
  }
}

const seeds = Array.from({ length: Number(RANDOM_FORMS) }, (_, seed) => seed)

it('opening a form changes nothing that is recorded, whatever its scripts fill, rate, hide and lock', () => {
  for (const seed of seeds) expectNoDifference(inTheApp, seed)
}, 3_600_000)

it('nor does it on other pages, where controls tell their values as they come into view', () => {
  publishPageFunctions(aHost(scripts))
  publishFormControls()
  for (const key of ['numeric', 'obsControl']) {
    const Own = componentStore.getRegisteredComponent(key) as ComponentType
    componentStore.registerComponent(key, (props: object) => <Own {...props} />)
  }
  for (const seed of seeds) expectNoDifference(onOtherPages, seed)
  act(() => void unMountForm(document.getElementById('form')))
}, 3_600_000)
