// @vitest-environment node
import { expect, it } from 'vitest'
import { ifUnlocked, whileLocked } from './locks'

const settled = () => new Promise(resolve => setTimeout(resolve))

it('lets shared work run side by side and exclusive work alone', async () => {
  const log: string[] = []
  // A name appears here only once its work has begun, which is why the test pauses before it calls
  // one.
  const finish: Record<string, () => void> = {}
  const work = (name: string) => async () => {
    log.push(`${name} begins`)
    await new Promise<void>(resolve => {
      finish[name] = resolve
    })
    log.push(`${name} ends`)
  }
  const all = [whileLocked('records', 'shared', work('save')), whileLocked('records', 'shared', work('other save'))]
  await settled()
  all.push(whileLocked('records', 'exclusive', work('download')))
  await settled()
  // Asking for a lock only if it is free means asking for it alone, so the two shared saves are
  // enough to refuse it.
  expect(await ifUnlocked('records', work('never'))).toBeUndefined()
  expect(await ifUnlocked('elsewhere', async () => log.push('elsewhere'))).toBeDefined()
  expect(log).toEqual(['save begins', 'other save begins', 'elsewhere'])

  // One shared holder is left after this, and the download has to wait for that one as well.
  finish.save?.()
  await settled()
  expect(log).not.toContain('download begins')
  finish['other save']?.()
  await settled()
  expect(log).toContain('download begins')
  finish.download?.()
  await Promise.all(all)

  // Work that fails must give the lock back too; the next line would get no answer if it did not.
  await expect(whileLocked('records', 'exclusive', () => Promise.reject(new Error('full')))).rejects.toThrow('full')
  expect(await ifUnlocked('records', async () => 'done')).toEqual({ answer: 'done' })
})
