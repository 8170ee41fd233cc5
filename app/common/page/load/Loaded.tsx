import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { Button } from '../../ui/Button'
import { LoadNote, type LoadState } from '../../ui/LoadNote'
import { useTranslate } from '../translation'
import type { Load } from './load'

type Unshown = Exclude<LoadState, 'shown'>

const SENTENCES = {
  loading: 'LOAD_UNDER_WAY_KEY',
  empty: 'LOAD_EMPTY_KEY',
  failed: 'LOAD_FAILED_KEY',
  needsServer: 'LOAD_NEEDS_SERVER_KEY',
  notOnDevice: 'LOAD_NOT_ON_DEVICE_KEY',
} satisfies Record<Unshown, string>

/** Keys of sentences that say more than the general ones. */
export type LoadSentences = Partial<Record<Unshown, string>>

interface NotShownProps extends LoadSentences {
  state: Unshown
  onRetry?: () => unknown
}

/** The sentence for a state of a load, with "Try again" where that can help. */
export const NotShown = observer(function NotShown({ state, onRetry, ...sentences }: NotShownProps) {
  const translate = useTranslate()
  const canRetry = onRetry && (state === 'failed' || state === 'needsServer')
  const retry = canRetry && (
    <Button kind="quiet" onClick={() => void onRetry()}>
      {translate('TRY_AGAIN_KEY')}
    </Button>
  )
  return (
    <LoadNote state={state} action={retry}>
      {translate(sentences[state] ?? SENTENCES[state])}
    </LoadNote>
  )
})

interface LoadedProps<T> extends LoadSentences {
  load: Pick<Load<T>, 'state' | 'value' | 'run'>
  children: (value: T) => ReactNode
}

/** Draws what has been loaded, or says in its place why there is nothing to see. */
export const Loaded = observer(function Loaded<T>({ load, children, ...sentences }: LoadedProps<T>) {
  if (load.state === 'shown') return children(load.value as T)
  return <NotShown state={load.state} onRetry={() => load.run()} {...sentences} />
})
