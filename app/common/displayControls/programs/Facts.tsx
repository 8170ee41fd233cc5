import { useTranslate } from '../../page/translation'
import './programs.css'

/** A label, or the key of one, and its value. */
export type Fact = readonly [label: string, value: string | null | undefined]

/** What is known of an enrolment, a line each. */
export function Facts({ facts }: { facts: readonly Fact[] }) {
  const translate = useTranslate()
  return (
    <ul className="program-facts">
      {facts.map(([label, value]) => (
        <li key={label}>
          <span className="soft">{translate(label)} : </span>
          <bdi>{value}</bdi>
        </li>
      ))}
    </ul>
  )
}
