import { type ReactNode, useEffect, useState } from 'react'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import type { Uses } from './services'

interface MeasuredProps {
  isAbnormal: unknown
  /** In a grid a sign stands for the word. */
  short?: boolean
  children: ReactNode
}

/** A value. One that is abnormal says so in more than colour. */
export function Measured({ isAbnormal, short, children }: MeasuredProps) {
  const translate = useTranslate()
  if (!isAbnormal) return children
  const word = translate('ABNORMAL_VALUE_KEY')
  return (
    <strong className="abnormal">
      {children} {short ? <Sign label={word}>!</Sign> : <small>{word}</small>}
    </strong>
  )
}

/** A character, not an icon: a print has no icon font. */
export const Sign = ({ label, children }: { label: string; children: string }) => (
  <span role="img" className="sign" aria-label={label} title={label}>
    {children}
  </span>
)

/**
 * Goes when a synchronisation has sent all that waited for the patient. What it stands beside may be open for changes, and
 * stays as it was read.
 */
export function NotSentYet() {
  const translate = useTranslate()
  const { encounterService, navigation, pageEvents, spinner } =
    useServices<Uses<'encounterService' | 'navigation' | 'pageEvents' | 'spinner'>>()
  const [isSent, setSent] = useState(false)
  useEffect(() => {
    const look = async () => setSent(!(await encounterService.hasUnsent(String(navigation.parameters.patientUuid))))
    return pageEvents.on('syncEnded', () => void spinner.unseen(look()))
  }, [encounterService, navigation, pageEvents, spinner])
  return isSent ? null : <span className="tag wait">{translate('NOT_SENT_YET_KEY')}</span>
}
