import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type ReactNode, useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { aFormPage, answer } from '../../conceptSet/testForms'
import { ConceptMapper } from '../../domain/conceptMapper'
import { ServicesContext } from '../../page/screen'
import { ConceptAutocomplete } from './ConceptAutocomplete'
import { MyAutocomplete } from './MyAutocomplete'
import { ZanvikAutocomplete } from './ZanvikAutocomplete'

afterEach(cleanup)

interface Bound {
  value: string
  onChange: (value: string | { readonly value: string }) => void
}

type DrawField = (bound: Bound, heard: unknown[]) => ReactNode

function Owner({ field, first, heard }: { field: DrawField; first: string; heard: unknown[] }) {
  const [value, setValue] = useState(first)
  const onChange: Bound['onChange'] = next => {
    heard.push(next)
    setValue(typeof next === 'string' ? next : next.value)
  }
  return field({ value, onChange }, heard)
}

/** Draws a field over a text that follows it. `heard` lists what its owner was told. */
async function draw(field: DrawField, first = '') {
  const { page, device } = await aFormPage()
  const heard: unknown[] = []
  render(
    <ServicesContext value={page}>
      <Owner field={field} first={first} heard={heard} />
    </ServicesContext>,
  )
  return { heard, device, input: screen.getByRole<HTMLInputElement>('combobox') }
}

const offers = () => screen.queryAllByRole('option').map(option => option.textContent)
const RAMPUR = { value: 'Rampur', label: 'Rampur, North' }

it('a choice is told as a change first, and only a chosen or empty text is valid', async () => {
  const { input, heard } = await draw(
    (bound, heard) => (
      <ZanvikAutocomplete
        {...bound}
        strictSelect
        initialValue="Ramgarh"
        source={async () => [RAMPUR]}
        onSelect={item => heard.push(item)}
      />
    ),
    'Ramgarh',
  )
  await userEvent.click(input)
  const validity = [input.validity.valid]
  for (const keys of ['{Backspace}', '{Enter}', 'a', '{Backspace}', 'b{Tab}']) {
    await userEvent.keyboard(keys)
    validity.push(input.validity.valid)
  }
  expect(validity).toEqual([true, false, true, false, true, false])
  expect(heard.slice(0, 3)).toEqual(['Ramgar', 'Rampur', RAMPUR])
  expect([input.value, input.validationMessage]).toEqual(['Rampurb', 'AUTOCOMPLETE_CHOOSE_KEY'])
  await userEvent.clear(input)
  expect(input.validity.valid).toBe(true)
})

it('asks from the second letter on, without blanks, and drops an answer that comes late', async () => {
  const answers = new Map<string, (data: { data: string[] }) => void>()
  const source = (_: string, term: string) => new Promise<{ data: string[] }>(resolve => answers.set(term, resolve))
  const { input } = await draw(bound => <MyAutocomplete {...bound} source={source} />)
  await userEvent.type(input, ' ash')
  expect([...answers.keys()]).toEqual(['as', 'ash'])
  answers.get('ash')?.({ data: ['Asha'] })
  answers.get('as')?.({ data: ['Asif'] })
  await screen.findByRole('option')
  expect(offers()).toEqual(['Asha'])
})

it('asks a server once, when the typing pauses', async () => {
  const source = vi.fn(async () => [RAMPUR])
  const { input } = await draw(bound => <ZanvikAutocomplete {...bound} asksServer source={source} />)
  await userEvent.type(input, 'rampur')
  await screen.findByRole('option')
  expect(source).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ term: 'rampur' }))
})

it.each([
  ['Atenolol{Enter}', 'Amlodipine + Atenolol (Tablet)', 'Atenolol (Tablet)'],
  ['ORS{Enter}', 'Corsulin => Insulin (Vial)', 'ORS => Salts (Sachet)'],
  ['ors {Tab}', 'Corsulin => Insulin (Vial)', 'ORS => Salts (Sachet)'],
  ['Fever{Tab}', 'Fever => Pyrexia', 'Fever'],
])('%s after a whole name chooses what bears it, below "%s"', async (keys, ...labels) => {
  const source = async () => labels.map(label => ({ value: label, label, foundBy: label.split(/ =>| \(/)[0] }))
  const onSelect = vi.fn()
  const { input } = await draw(bound => <ZanvikAutocomplete {...bound} source={source} onSelect={onSelect} />)
  const [typed = '', key = ''] = keys.split('{')
  await userEvent.type(input, typed)
  await screen.findAllByRole('option')
  await userEvent.keyboard(`{${key}`)
  await userEvent.tab()
  expect([input.value, onSelect.mock.calls.length]).toEqual([labels[1], 1])
})

it('a free text stays as it was typed when it is left, also beside a suggestion of that name', async () => {
  const { input } = await draw(bound => <MyAutocomplete {...bound} source={async () => ({ data: ['José'] })} />)
  await userEvent.type(input, 'Jose')
  await screen.findByRole('option')
  await userEvent.tab()
  expect(input.value).toBe('Jose')
})

it('Enter that comes before the suggestions leaves the list open for them', async () => {
  let answer = (_: { data: string[] }) => {}
  const source = () =>
    new Promise<{ data: string[] }>(resolve => {
      answer = resolve
    })
  const { input } = await draw(bound => <MyAutocomplete {...bound} source={source} />)
  await userEvent.type(input, 'Banj{Enter}')
  answer({ data: ['Banjkot'] })
  await screen.findByRole('option')
  await userEvent.keyboard('{Enter}')
  expect(input.value).toBe('Banjkot')
})

it("finds a question's own answers by any of their names, without the server", async () => {
  const illness = new ConceptMapper().map(answer('Illness'))
  const { input, heard, device } = await draw(bound => (
    <ConceptAutocomplete {...bound} strictSelect defaultConcept={illness} />
  ))
  device.loseServer()
  await userEvent.type(input, 'DIAB')
  expect(offers()).toEqual(['Diabetes => Sugar Disease'])
  await userEvent.tab()
  expect(input.className).toContain('illegalValue')
  await userEvent.type(input, 'e{Enter}')
  expect(heard.at(-1)).toMatchObject({ uuid: answer('Sugar Disease').uuid, name: 'Sugar Disease' })
  expect([input.value, input.className.includes('illegalValue')]).toEqual(['Sugar Disease', false])
  await userEvent.clear(input)
  await userEvent.type(input, 'weak heart')
  await userEvent.tab()
  expect(heard.at(-1)).toMatchObject({ uuid: answer('Weak Heart').uuid })
  expect([input.value, input.className.includes('illegalValue')]).toEqual(['Weak Heart', false])
})

it('a slow search says that it goes on, and a whole name that was left meanwhile is chosen when it is found', async () => {
  const { input, heard, device } = await draw(bound => (
    <ConceptAutocomplete {...bound} strictSelect answersConceptName="Illness" />
  ))
  const goOn = device.server.faults.hold('*conceptanswer')
  await userEvent.type(input, 'Weak Heart')
  expect(screen.getByText('LOAD_UNDER_WAY_KEY')).toBeTruthy()
  await userEvent.tab()
  expect(input.className).toContain('illegalValue')
  goOn()
  await vi.waitFor(() => expect(heard.at(-1)).toMatchObject({ uuid: answer('Weak Heart').uuid }))
  expect([input.value, input.className.includes('illegalValue')]).toEqual(['Weak Heart', false])
})

it.each([
  [undefined, 'AUTOCOMPLETE_NOTHING_FOUND_KEY'],
  [{ cut: true }, 'AUTOCOMPLETE_NEEDS_SERVER_KEY'],
  [{ status: 500 }, 'AUTOCOMPLETE_FAILED_KEY'],
  [{ status: 200, body: {} }, 'AUTOCOMPLETE_FAILED_KEY'],
])('a search at the server that meets %j says %s', async (fault, sentence) => {
  const { input, device } = await draw(bound => (
    <ConceptAutocomplete {...bound} strictSelect answersConceptName="Illness" />
  ))
  if (fault) device.server.faults.add({ request: '*conceptanswer', ...fault })
  await userEvent.type(input, 'zz')
  expect(await screen.findByText(sentence)).toBeTruthy()
})

it.each([
  [19, false],
  [20, true],
])('says below %i of at most 20 places whether there may be more: %s', async (count, mayBeMore) => {
  const places = Array.from({ length: count }, (_, place) => ({ value: 'Rampur', label: `Rampur, Block ${place}` }))
  const { input } = await draw(bound => <ZanvikAutocomplete {...bound} most={20} source={async () => places} />)
  await userEvent.type(input, 'ram')
  await screen.findByRole('option', { name: 'Rampur, Block 18' })
  expect(screen.queryByText('AUTOCOMPLETE_MAY_BE_MORE_KEY') !== null).toBe(mayBeMore)
  expect(offers()).toHaveLength(count)
})
