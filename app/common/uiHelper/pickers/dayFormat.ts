const PARTS = { dd: 'DD', d: 'D', mm: 'MM', m: 'M', yy: 'YYYY', y: 'YY' } as const
type Part = keyof typeof PARTS
const PART = /dd|d|mm|m|yy|y/g

/** The pattern of a date picker, "dd-mm-yy", as the rest of the app writes it: "DD-MM-YYYY". */
export const asPattern = (format: string) => format.replace(PART, part => PARTS[part as Part])

/** The day that a text of this format names, as a date field takes it; nothing if it names none. */
export function readDay(text: string, format: string): string {
  const names = format.match(PART) ?? []
  const numbers = text.match(/\d+/g) ?? []
  const numberOf = (letter: string) => numbers[names.findIndex(name => name.startsWith(letter))] ?? ''
  const year = numberOf('y')
  const [day, month] = [numberOf('d').padStart(2, '0'), numberOf('m').padStart(2, '0')]
  const isWhole = names.length === numbers.length && year && Number(month) && Number(day)
  return isWhole ? `${year.length === 2 ? `20${year}` : year.padStart(4, '0')}-${month}-${day}` : ''
}
