/*
 * Checks the text of nested representations, the search for coded answers, and the late arrival of
 * identifiers in free-text settings. The last two run on a form page whose test server can be
 * given faults, which lets them fix the exact reply or failure that the services meet.
 */
import { expect, it, vi } from 'vitest'
import { aFormPage, answer } from '../testForms'
import { CustomRepresentationBuilder } from './customRepresentationBuilder'

// Zero levels leave the child property out altogether; each further level wraps the same fields
// once more, so 2 gives two nested `c`.
it.each([
  [0, '(a,b)'],
  [2, '(a,b,c:(a,b,c:(a,b)))'],
])('a representation of %i levels is %s', (levels, text) => {
  expect(CustomRepresentationBuilder.build(['a', 'b'], 'c', levels)).toBe(text)
})

it('the answer search finds by any name, takes drugs too, and gives each answer once', async () => {
  const { page, device } = await aFormPage()
  const search = (term?: string) =>
    page.conceptService.getAnswersForConceptName({ term, answersConceptName: 'Illness' })
  expect(await search('diab')).toMatchObject([{ name: 'Sugar Disease', shortName: 'Diabetes' }])
  expect(await search()).toHaveLength(4)
  const [concept, drug] = [answer('Fever'), { uuid: 'd', name: 'Paracetamol', display: 'Paracetamol' }]
  // Three records give two answers: the second has no concept and falls back to its drug, and the
  // third repeats the first.
  const results = [{ concept }, { concept: null, drug }, { concept }]
  device.server.faults.add({ request: '*conceptanswer', status: 200, body: { results } })
  expect(await search()).toEqual([expect.objectContaining({ name: 'Fever' }), drug])
})

it('the settings of a free-text search get the identifiers of their concepts, and nobody hears of one that stays out', async () => {
  const search = { codedConceptName: 'Illness', conceptSetName: 'No Such Set' }
  const { device, page } = await aFormPage({ settings: { 'Daily Work': { freeTextAutocomplete: search } } })
  const [told, logged] = [vi.fn(), vi.spyOn(console, 'warn').mockReturnValue()]
  page.http.onFailure(told)
  // Both lookups fail while this fault stands, hence the two warnings awaited below; the settings
  // stay as configured and the page's failure listener hears nothing.
  const mend = device.server.faults.add({ request: '*/concept', status: 401 })
  const config = page.conceptSetUiConfigService.getConfig()
  await vi.waitFor(() => expect(logged).toHaveBeenCalledTimes(2))
  expect([told.mock.calls, config['Daily Work']?.freeTextAutocomplete]).toEqual([[], search])
  mend()
  // The second call asks again for both names. `config` from the first call is checked, since the
  // identifiers are written into that same object; the set that doesn't exist still gets none.
  page.conceptSetUiConfigService.getConfig()
  const completed = { ...search, codedConceptUuid: answer('Illness').uuid }
  await vi.waitFor(() => expect(config['Daily Work']?.freeTextAutocomplete).toEqual(completed))
})
