/*
 * Follows a `Load` from question to final state, first by itself and then drawn by `Loaded`. Each
 * test passes in a function that plays the server, awaits `run`, and reads `state` or `value`. An
 * answer decides between "shown" and "empty", and the kind of failure picks one of the other
 * endings.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { emptyResults, noOrders } from '../../strategies/fixedAnswers'
import { known } from '../../util/calls/notOnDevice'
import { HttpFailure, NO_ANSWER } from '../http/http'
import { ServicesContext } from '../screen'
import { Loaded } from './Loaded'
import { Load } from './load'

afterEach(cleanup)

const refused = (status: number) => () => Promise.reject(new HttpFailure(status, '', '/allergies'))

// 0 is a real answer: only null, undefined and an empty list count as nothing. The last three must
// not pass for "empty", since the device can't know whether there are any records.
it.each<[string, () => Promise<unknown>]>([
  ['shown', async () => ['Penicillin']],
  ['shown', async () => 0],
  ['empty', async () => []],
  ['failed', refused(500)],
  ['needsServer', refused(NO_ANSWER)],
  ['notOnDevice', noOrders],
  ['notOnDevice', async () => (await emptyResults()).data.results],
  ['notOnDevice', async () => known(await emptyResults()).data.results.map(String)],
])('ends as %s (case %#)', async (state, ask) => {
  const load = new Load(ask)
  await load.run()
  expect(load.state).toBe(state)
})

it('shows a fault of the program as a failure, and hands it on to be logged', async () => {
  const load = new Load(() => Promise.reject(new TypeError('dose is undefined')))
  // A `TypeError` isn't among the failures that `isAccountedFor` lists, so `run` sets the state
  // and then throws it again.
  await expect(load.run()).rejects.toThrow('dose is undefined')
  expect(load.state).toBe('failed')
})

it('keeps the answer to the latest question when an earlier one comes after it', async () => {
  let answerFirst = (_: string) => {}
  const first = new Promise<string>(resolve => (answerFirst = resolve))
  const load = new Load(vi.fn<() => Promise<string>>().mockReturnValueOnce(first).mockResolvedValue('second'))
  const overtaken = load.run()
  await load.run()
  answerFirst('first')
  // Waiting for the overtaken call gives its late answer every chance to replace "second" before
  // the check.
  await overtaken
  expect(load.value).toBe('second')
})

it('never says "none" without an answer, and asks again at a press', async () => {
  const load = new Load(
    vi.fn<() => Promise<string[]>>().mockImplementationOnce(refused(NO_ANSWER)).mockResolvedValue([]),
  )
  // This resolves although the request was refused: an `HttpFailure` is accounted for, so only the
  // state tells of it.
  await load.run()
  render(
    <ServicesContext value={{ $zanvikTranslate: { translate: String } }}>
      <Loaded load={load} empty="No allergies">
        {allergies => allergies.join()}
      </Loaded>
    </ServicesContext>,
  )
  expect(screen.getByRole('status').textContent).toContain('LOAD_NEEDS_SERVER_KEY')
  // The button's press calls `run` again, and this time the mock answers with an empty list.
  await userEvent.click(screen.getByRole('button'))
  expect(screen.getByRole('status').textContent).toBe('No allergies')
})
