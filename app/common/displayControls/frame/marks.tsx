import type { ReactNode } from 'react'
import { useTranslate } from '../../page/translation'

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

export const NotSentYet = () => <span className="tag wait">{useTranslate()('NOT_SENT_YET_KEY')}</span>
