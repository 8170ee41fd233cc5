/*
 * Draws an observation as a row with its name and value, and calls itself for the members below
 * it. An observation with members shows no value of its own, since the members carry them.
 */
import './observation.css'

interface PlainObservation {
  readonly concept: { readonly display?: string }
  readonly value?: unknown
  readonly groupMembers?: readonly PlainObservation[] | null
}

/** An observation in the server's plain representation, for the implementation's own markup. */
export function ObservationData({ observation }: { observation?: PlainObservation | null }) {
  if (!observation) return null
  const { concept, value, groupMembers } = observation
  // A coded value is told by its display text, a plain one by itself. Zero and false are kept as
  // "0" and "false"; null gives an empty text.
  const text = (value as { readonly display?: string } | null | undefined)?.display ?? value ?? ''
  return (
    <div className="finding">
      <div className="finding-row">
        <span>{concept.display}</span>{' '}
        {!groupMembers?.length && (
          <span className="written">
            <bdi>{String(text)}</bdi>
          </span>
        )}
      </div>
      <div className="finding-members">
        {groupMembers?.map((member, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the members never change places.
          <ObservationData key={place} observation={member} />
        ))}
      </div>
    </div>
  )
}
