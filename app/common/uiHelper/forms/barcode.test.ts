import { expect, it } from 'vitest'
import { BarcodeWatch } from './barcode'

const [name, distance] = [new EventTarget(), new EventTarget()]
const typed = (text: string, apart: number, { start = 1000, target = name } = {}) =>
  [...text, 'Enter'].map((key, at) => ({ key, target, timeStamp: start + at * apart }))
const capital = { key: 'Shift', target: name, timeStamp: 999 }

it.each([
  ['a scanned card', [capital, ...typed('ZAN200900', 12)], 'ZAN200900'],
  [
    'a card scanned right after a word',
    [...typed('Tara', 150).slice(0, -1), ...typed('ZAN200900', 12, { start: 1900 })],
    'ZAN200900',
  ],
  ['a quick typist', typed('2000900', 70), undefined],
  ['a short text', typed('2.05', 5), undefined],
  ['a word, which no card is', typed('Banjkot', 5), undefined],
  [
    'short texts in two fields',
    [...typed('Farmer', 5).slice(0, -1), ...typed('2.05', 5, { start: 1030, target: distance })],
    undefined,
  ],
])('%s', (_, keys, code) => {
  const watch = new BarcodeWatch()
  expect(keys.map(key => watch.take(key)).at(-1)?.code).toBe(code)
})
