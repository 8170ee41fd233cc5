import { getHintForNumericConcept } from '../../domain/numericHint'

/** The normal range of a numeric concept, beside its value. */
export function Hint({ conceptDetails }: { conceptDetails: Parameters<typeof getHintForNumericConcept>[0] }) {
  const text = getHintForNumericConcept(conceptDetails)
  return text ? <small className="hint num">{text}</small> : null
}
