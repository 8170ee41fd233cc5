import { useEffect, useEffectEvent, useRef } from 'react'
import { afterPress } from './afterPress'
import { named, type Option } from './option'

export interface Typed<T> {
  /** What stands in the input. */
  text: string
  /** What is offered for that text. */
  options: readonly Option<T>[]
  /** The options are on their way. What is typed waits for them, also when the input has been left. */
  isAwaited?: boolean
  /** Told when the input is left with a text that was not chosen: the one option of which it is the whole name. */
  onLeave?: (meant: Option<T> | undefined) => void
  /** Enter goes on also with a text that names nothing. */
  mayStay?: boolean
}

/** What becomes of a text that is typed and not chosen: its input is left, or Enter is pressed with nothing marked. */
export function useUnchosen<T>({ text, options, isAwaited, onLeave, mayStay }: Typed<T>) {
  const state = useRef<'settled' | 'typed' | 'left'>(text && isAwaited ? 'left' : 'settled')
  const settle = (meant = named(options, text)) => {
    state.current = 'settled'
    afterPress(() => onLeave?.(meant))
  }
  const settleLate = useEffectEvent(() => settle())
  useEffect(() => {
    if (!isAwaited && state.current === 'left') settleLate()
  }, [isAwaited])
  return {
    type() {
      state.current = 'typed'
    },
    choose() {
      state.current = 'settled'
    },
    leave() {
      if (state.current === 'typed' && isAwaited) state.current = 'left'
      else if (state.current === 'typed') settle()
    },
    comeBack() {
      if (state.current === 'left') state.current = 'typed'
    },
    /** Whether Enter has to stay here, because a form would go on without what is typed. */
    holdsEnter(): boolean {
      if (!text || state.current === 'settled') return false
      if (isAwaited || !onLeave) return Boolean(isAwaited)
      const meant = named(options, text)
      if (meant) settle(meant)
      return !meant && !mayStay
    },
  }
}
