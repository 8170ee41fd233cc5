import { expect, it } from 'vitest'
import { BarcodeWatch } from './barcode'

const typed = (text: string, apart: number) =>
  [...text, 'Enter'].map((key, at) => ({ key, timeStamp: 1000 + at * apart }))
const capital = { key: 'Shift', timeStamp: 999 }

it.each([
  ['a scanned card', [capital, ...typed('ZAN200900', 12)], 'ZAN200900'],
  [
    'a card scanned right after a word',
    [
      ...typed('Tara', 150).slice(0, -1),
      ...typed('ZAN200900', 12).map(each => ({ ...each, timeStamp: each.timeStamp + 900 })),
    ],
    'ZAN200900',
  ],
  ['a quick typist', typed('2000900', 70), undefined],
  ['a short text', typed('2.05', 5), undefined],
])('%s', (_, keys, code) => {
  const watch = new BarcodeWatch()
  expect(keys.map(key => watch.take(key)).at(-1)).toBe(code)
})
