// @vitest-environment node
import { expect, it } from 'vitest'
import { Age } from './age'

const ageOn = (year: number, month: number, day: number) =>
  new Age({ clock: { now: () => new Date(year, month - 1, day, 9, 30) } })

it('turns a birth date into an age, and an age into a birth date', () => {
  const age = ageOn(2016, 2, 29)
  expect(age.fromBirthDate('2014-12-31')).toMatchObject({ years: 1, months: 1, days: 29 })
  expect(age.fromBirthDate('2016-02-29').isEmpty()).toBe(true)
  expect(age.calculateBirthDate({ years: 1, months: 0, days: 0 })).toEqual(new Date(2015, 1, 28, 9, 30))
  expect(age.calculateBirthDate({ years: '', months: '2', days: 1 })).toEqual(new Date(2015, 11, 28, 9, 30))
})

it('is empty without a part that counts', () => {
  const age = ageOn(2016, 2, 29)
  expect(
    [age.create(), age.create(0, '', null), age.create(0, 0, 3), age.create('2')].map(one => one.isEmpty()),
  ).toEqual([true, true, false, false])
})
