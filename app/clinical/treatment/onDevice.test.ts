import { beforeEach, describe, expect, it } from 'vitest'
import { platforms } from '../../../tests/device/testDevice'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { aPrescriber, LONG_TERM, namesOf, type Prescriber } from './testTreatment'

describe.each(platforms)('prescribing on %s', platform => {
  let doctor: Prescriber
  beforeEach(async () => {
    doctor = await aPrescriber(platform)
  })

  async function expectAtServer(...orders: string[]) {
    expect(await doctor.device.synchronise()).toBe('succeeded')
    expect(doctor.atServer()).toEqual(orders)
  }

  it('knows what is taken, sent or not, on every tab', async () => {
    doctor.device.loseServer()
    await doctor.add('"Tea"')
    await doctor.add('"Honey"')
    await doctor.stop('Doxycycline')
    doctor.revise('Metformin', 2)
    await doctor.save()
    await doctor.reload()
    await doctor.add('"Tea"')
    const tea = doctor.board.entry.alreadyActiveSimilarOrder
    expect(DateUtil.diffInDaysRegardlessOfTime(tea?.effectiveStartDate, tea?.effectiveStopDate)).toBe(5)
    const { history } = await doctor.open(LONG_TERM)
    expect([history?.visits.state, history?.orderAttributes]).toEqual(['notOnDevice', []])
    expect(namesOf(doctor.recent.filter(({ isNotSent }) => isNotSent)).sort()).toEqual(['Honey', 'Metformin', 'Tea'])
    expect(namesOf(doctor.recent.filter(({ isNotSent }) => !isNotSent)).sort()).toEqual([
      'Amlodipine',
      'Atenolol',
      'Omeprazole',
    ])
  })

  it.each(['never', 'under the open tab', 'before the tab is opened again'])(
    'corrects and withdraws what it has just saved, with a push %s',
    async push => {
      await doctor.add('"Tea"')
      await doctor.add('"Honey"')
      doctor.revise('Metformin', 2)
      doctor.revise('Doxycycline', 2)
      await doctor.save()
      doctor.revise('Tea', 3)
      doctor.revise('Metformin', 3)
      await doctor.stop('Honey')
      await doctor.stop('Doxycycline')
      if (push !== 'never') await doctor.device.synchronise()
      if (push.startsWith('before')) await doctor.open()
      expect(namesOf(doctor.recent).filter(name => name === 'Honey')).toHaveLength(1)
      expect(await doctor.save()).toBe(true)
      expect(namesOf(doctor.recent).sort()).toEqual(['Amlodipine', 'Atenolol', 'Metformin', 'Omeprazole', 'Tea'])
      const metformin = 'REVISE Metformin 500 mg Tablet: 3 Tablet(s) Twice a day for 30 Day(s)'
      expect(await doctor.device.synchronise()).toBe('succeeded')
      expect(doctor.atServer().filter(order => !order.endsWith('(ended)'))).toEqual(
        push === 'never'
          ? ['DISCONTINUE Doxycycline 100 mg Capsule', 'NEW Tea: 3 Tablet(s) Twice a day for 5 Day(s)', metformin]
          : [
              'DISCONTINUE Doxycycline 100 mg Capsule',
              'DISCONTINUE Honey',
              metformin,
              'REVISE Tea: 3 Tablet(s) Twice a day for 5 Day(s)',
            ],
      )
    },
  )

  it('corrects one step of a tapering dose and leaves the other', async () => {
    await doctor.add('"Tea"', { dose: 2 })
    await doctor.add('"Tea"', { start: DateUtil.addDays(DateUtil.today(), 5) })
    await doctor.save()
    doctor.revise('Tea', 3)
    await doctor.save()
    await expectAtServer(
      'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)',
      'NEW Tea: 3 Tablet(s) Twice a day for 5 Day(s)',
    )
  })

  it('can only refill an unsent order of an earlier encounter', async () => {
    doctor.device.time = DateUtil.subtractDays(DateUtil.now(), 1)
    await doctor.reload()
    await doctor.add('"Tea"')
    await doctor.save()
    doctor.device.time = DateUtil.addDays(DateUtil.now(), 1)
    const { actions, entry } = (await doctor.reload()).board
    const tea = doctor.saved('Tea')
    await doctor.add('"Tea"', { dose: 2 })
    expect([actions.canRevise(tea), actions.canStop(tea), entry.canReviseConflictingDrug]).toEqual([
      false,
      false,
      false,
    ])
    entry.refillConflictingDrug()
    await doctor.save()
    await expectAtServer(
      'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)',
      'NEW Tea: 2 Tablet(s) Twice a day for 5 Day(s)',
    )
  })
})
