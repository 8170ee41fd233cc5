/*
 * Checks that a prescription lists what is newly handed out, and leaves out orders that merely run
 * on until a stop or change. A doctor stops, revises and adds drugs in one consultation, and the
 * printed lines are then read through the prescription's own controller. On a device the same list
 * must come out again after synchronising and reloading.
 */
import { describe, expect, it } from 'vitest'
import { otherHabits as other, standardHabits as standard } from '../../../../sandbox/server/hospital/habits'
import { PrescriptionController } from '../../../common/displayControls/treatment/prescriptionController'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { aPrescriber, PATIENT, type Prescriber } from '../testTreatment'

const tomorrow = () => DateUtil.addDays(DateUtil.today(), 1)

async function prescription(doctor: Prescriber) {
  const controller = new PrescriptionController(doctor.page, { patient: { uuid: PATIENT } as never })
  await controller.orders.run()
  // A failed load would leave no value to compare, so the state is checked first.
  expect(['shown', 'empty']).toContain(controller.orders.state)
  // Sorted, so that the comparison depends on what is listed and not on its order.
  return controller.orders.value?.map(order => `${order.getDisplayName()}: ${order.getQuantityWithUnit()}`).sort()
}

const places = [
  ['online', standard],
  ['online', other],
  ['chrome-app', standard],
  ['chrome-app', other],
] as const

describe.each(places)('on %s', (platform, habits) => {
  it('a prescription holds what is to be handed out, not what the patient goes on with until a change', async () => {
    const doctor = await aPrescriber(platform, habits)
    const { actions, entry } = doctor.board
    await doctor.stop('Doxycycline')
    // Doxycycline is still taken until tomorrow, which must not bring it onto the prescription.
    actions.setStopDay(doctor.saved('Doxycycline'), DateUtil.getDateWithoutTime(tomorrow()))
    await doctor.stop('Omeprazole')
    actions.revise(doctor.saved('Metformin'))
    entry.form.setNumber('dose', 2)
    // Metformin now has two parts, the old dose until tomorrow and the new one after it. Only one
    // line of it is expected.
    entry.form.startOn(tomorrow())
    entry.add()
    await doctor.add('Cetirizine')
    await doctor.add('"Tea"')
    const expected = ['Cetirizine', 'Metformin', 'Tea'].map(name => expect.stringMatching(`^${name}`))
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    expect(await prescription(doctor)).toEqual(expected)
    if (platform !== 'online') {
      await doctor.device.synchronise()
      await doctor.reload()
      expect(await prescription(doctor)).toEqual(expected)
    }
  })
})
