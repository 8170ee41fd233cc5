/** What the parts of a medication tab are drawn with. */

import { observer } from 'mobx-react-lite'
import type { ComponentProps, ReactNode } from 'react'
import { NotSentYet } from '../../common/displayControls/frame/marks'
import type { DrugOrderViewModel as Line } from '../../common/domain/orders/drugs/drugOrderViewModel'
import { hasDose } from '../../common/domain/orders/drugs/lineTexts'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { classNames } from '../../common/ui/classNames'
import { singlePress } from '../../common/ui/singlePress'
import { ProviderDirective } from '../../common/uiHelper/display/ProviderDirective'
import { DateUtil, type DateValue } from '../../common/util/dates/dateUtil'
import { needsDose } from './entry/entryRules'

/**
 * A date that can't be formatted gives an empty string, so the result can be drawn or joined as it
 * is.
 */
export const dayOf = (date: DateValue): string => DateUtil.formatDateWithoutTime(date) ?? ''

/** `label` is the key of the word that the sign stands for. */
export function SignButton({ label, className, ...attributes }: { label: string } & ComponentProps<typeof Button>) {
  // One translation serves as both the accessible name and the tooltip. The caller's attributes
  // are spread after them and may replace them, but a `className` is joined to `sign` instead of
  // taking its place.
  const text = useTranslate()(label)
  return (
    <Button kind="quiet" aria-label={text} title={text} {...attributes} className={classNames('sign', className)} />
  )
}

interface NotesButtonProps {
  line: Line
  /**
   * The owner of the button keeps this state; the button only shows it and asks for a change.
   */
  isOpen: boolean
  /**
   * Receives the state that is wanted, not the present one: a press while the notes are open
   * passes false.
   */
  onToggle: (isOpen: boolean) => void
  disabled?: boolean
}

/** Its sign is filled when there is something to read. */
export const NotesButton = ({ line, isOpen, onToggle, disabled }: NotesButtonProps) => (
  <SignButton
    label="MEDICATION_NOTES_KEY"
    icon={line.additionalInstructions ? 'fa-comment' : 'fa-comment-o'}
    aria-expanded={isOpen}
    disabled={disabled}
    onClick={singlePress(() => onToggle(!isOpen))}
  />
)

/**
 * Empty notes count as none and give way to a translated sentence. The day and the provider are
 * drawn only for a line with an activation date.
 */
export function Notes({ line }: { line: Line }) {
  const translate = useTranslate()
  return (
    <div className="drug-notes">
      <p>
        <bdi>{line.additionalInstructions || translate('MEDICATION_NO_NOTES_KEY')}</bdi>
      </p>
      {line.dateActivated && (
        <p className="soft small">
          {dayOf(line.dateActivated)}{' '}
          <ProviderDirective creatorName={line.creatorName} providerName={line.provider?.name} />
        </p>
      )}
    </div>
  )
}

/**
 * The first case that fits wins, so a line has at most one status. The key is the text to
 * translate and the kind becomes a class of the tag; undefined draws no status at all.
 */
function statusOf(line: Line): [key: string, kind?: string] | undefined {
  // Comes first, so a line that is open in the form says so whatever else holds for it.
  if (line.isBeingEdited) return ['MEDICATION_BEING_EDITED_KEY', 'wait']
  // Asked before the saved states, because an order that is only marked may still be active and
  // would otherwise be tagged as such.
  if (line.isMarkedForDiscontinue)
    return [line.isRevisedMeanwhile ? 'MEDICATION_CHANGED_BY_OTHERS_KEY' : 'MEDICATION_TO_BE_STOPPED_KEY', 'bad']
  // The states below are those of a saved order. A new line gets none of them, though its other
  // tags may still be drawn.
  if (!line.savedOrder) return undefined
  if (line.isDiscontinuedOrStopped()) return ['DRUG_IS_STOPPED_KEY', 'bad']
  if (line.isScheduled()) return ['DRUG_IS_SCHEDULED_KEY']
  // A saved order that is neither stopped, scheduled nor active has no word of its own, for
  // instance one that has run out.
  return line.isActive() ? ['DRUG_IS_ACTIVE_KEY', 'good'] : undefined
}

/** The state of a line, in words. `refusal` is the key of what keeps it from being saved. */
export const Tags = observer(({ line, refusal }: { line: Line; refusal?: string }) => {
  const translate = useTranslate()
  // The empty array lets a line without a status be taken apart too; `status` is then undefined
  // and its tag is left out.
  const [status, kind] = statusOf(line) ?? []
  return (
    <>
      {status && <span className={classNames('tag', kind)}>{translate(status)}</span>}
      {line.isNotSent && <NotSentYet />}
      {!line.savedOrder && !hasDose(line) && needsDose(line) && (
        <span className="tag wait">{translate('MEDICATION_NO_DOSE_KEY')}</span>
      )}
      {refusal && <span className="tag bad">{translate(refusal)}</span>}
    </>
  )
})

/**
 * Name and description, with the line's dates below them. The notes of a line without a dose may be all that tells it.
 */
export const LineText = observer(({ children, ...tags }: ComponentProps<typeof Tags> & { children?: ReactNode }) => (
  <div className={classNames('drug-text', tags.line.isDiscontinuedOrStopped() && 'stopped')}>
    <p className="drug-name">
      <strong>
        <bdi>{tags.line.getDisplayName()}</bdi>
      </strong>
      <Tags {...tags} />
    </p>
    <p className="drug-description">{tags.line.getDescriptionWithQuantity()}</p>
    {!hasDose(tags.line) && (
      <p className="drug-notes">
        <bdi>{tags.line.additionalInstructions}</bdi>
      </p>
    )}
    <p className="soft small">{children}</p>
  </div>
))
