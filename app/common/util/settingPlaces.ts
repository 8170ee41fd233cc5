const places = new WeakMap<object, string>()

const isHolder = (value: unknown): value is object => typeof value === 'object' && value !== null

/** Where a member of a file stands, as people are told. */
export const placeIn = (file: string, path: readonly string[]): string =>
  [file, path.join('.')].filter(Boolean).join(': ')

/** Remembers of each record and list of a file where it stands, for whoever finds a fault in it later. */
export function notePlaces(content: object, file: string, path: readonly string[] = []): void {
  places.set(content, placeIn(file, path))
  for (const [name, value] of Object.entries(content)) if (isHolder(value)) notePlaces(value, file, [...path, name])
}

/** The file and the key of a setting that came from one. */
export const placeOf = (setting: object | null | undefined): string | undefined =>
  setting ? places.get(setting) : undefined

/** Where among some settings a name stands; the place of them all when it is in none of them. */
export function placeOfName(settings: object | null | undefined, name: string): string | undefined {
  const key = Object.entries(settings ?? {}).find(([, value]) => [value].flat().includes(name))?.[0]
  const place = placeOf(settings)
  return place && key && !Array.isArray(settings) ? `${place}.${key}` : place
}

/** A copy stands where its original does. */
export function copied<T extends object>(original: object, copy: T): T {
  const place = places.get(original)
  if (place) places.set(copy, place)
  return copy
}
