import { measurementText } from './obs/writtenValue'

interface Range {
  readonly lowNormal?: number | null
  readonly hiNormal?: number | null
}

const isSet = (bound: number | null | undefined) => bound !== null && bound !== undefined

/** The normal range of a numeric concept, such as "(10 - 20)". */
export function getHintForNumericConcept(concept: Range | null | undefined): string | undefined {
  if (!concept) return undefined
  const { lowNormal, hiNormal } = concept
  if (isSet(lowNormal) && isSet(hiNormal)) return `(${measurementText(lowNormal)} - ${measurementText(hiNormal)})`
  if (isSet(hiNormal)) return `(< ${measurementText(hiNormal)})`
  return isSet(lowNormal) ? `(> ${measurementText(lowNormal)})` : ''
}
