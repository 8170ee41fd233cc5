import { useContext, useState } from 'react'
import type { ControlRecord } from '../helpers/ControlRecord'
import { stopsSave } from '../helpers/findings'
import { RefusalContext } from './formContext'

/**
 * The last refused save, if something in the record stopped it. What is shown for it stays while it is being mended.
 */
export function useRefused(record: ControlRecord): object | undefined {
  const refusal = useContext(RefusalContext)
  const [judged, setJudged] = useState<{ refusal?: object; isCause: boolean }>({ isCause: false })
  if (judged.refusal !== refusal) setJudged({ refusal, isCause: stopsSave(record) })
  return judged.isCause ? judged.refusal : undefined
}
