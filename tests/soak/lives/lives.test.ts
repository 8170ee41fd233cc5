import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { createServer } from '../../../sandbox/server'
import { clock as serverClock } from '../../../sandbox/server/hospital/dates'
import { Dice } from '../../../sandbox/server/hospital/seed'
import { aDevice, platforms, type TestPlatform } from '../../device/testDevice'
import { Life } from './life'
import { Wire } from './wire'

/** `npm run soak -- --lives` plays others, and more of them. */
const { LIVES = '20', FIRST_LIFE = '1' } = process.env
/** The first life of a device begins with its first synchronisation, and the machine may be busy. */
const LONGEST_LIFE = 180_000
/** Milliseconds by which the server's clock is ahead of the device's. */
const CLOCKS_APART = [0, -600_000, 600_000, -86_400_000, 86_400_000]
const seeds = Array.from({ length: Number(LIVES) }, (_, number) => Number(FIRST_LIFE) + number)

async function aSurgery(platform: TestPlatform) {
  const server = createServer({ patients: 1 })
  const wire = new Wire(server)
  return { wire, device: await (await aDevice({ platform, server, network: wire })).setUp() }
}

const seedsOf = (platform: TestPlatform) => seeds.filter(seed => platforms[seed % platforms.length] === platform)

describe.each(platforms.filter(platform => seedsOf(platform).length > 0))('on %s', platform => {
  let surgery: Awaited<ReturnType<typeof aSurgery>> | undefined

  it.each(seedsOf(platform))(
    'life %i loses and doubles nothing',
    async seed => {
      vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-04T00:00:00Z').getTime() + seed * 86_400_000 })
      onTestFinished(() => void vi.useRealTimers())
      const apart = new Dice('clocks', seed).pick(CLOCKS_APART)
      vi.spyOn(serverClock, 'now').mockImplementation(() => new Date(Date.now() + apart))
      // What waits to be settled would be tried again by all later lives.
      const { device, wire } = surgery ?? (await aSurgery(platform))
      surgery = undefined
      await device.logIn('doctor')
      const { findings, story } = await new Life(seed, device, wire).play()
      expect(findings, [...story, ...findings.map(({ harm, text }) => `${harm} - ${text}`)].join('\n')).toEqual([])
      if (await device.openPage().eventQueue.isEmpty()) surgery = { device, wire }
    },
    LONGEST_LIFE,
  )
})
