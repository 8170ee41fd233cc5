import { Component, type ReactNode } from 'react'
import { Button } from '../ui/Button'
import { Notice } from '../ui/Notice'
import { useTranslate } from './translation'

const Fallback = ({ retry }: { retry: () => void }) => {
  const translate = useTranslate()
  return (
    <Notice kind="bad" role="alert" actions={<Button onClick={retry}>{translate('TRY_AGAIN_KEY')}</Button>}>
      {translate('PART_NOT_SHOWN_KEY')}
    </Notice>
  )
}

/**
 * Keeps a part that cannot be drawn from taking the rest of the page with it. Its controller stays, with what was
 * typed.
 */
export class ErrorBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError = () => ({ hasFailed: true })

  override componentDidCatch(exception: unknown): void {
    reportError(exception)
  }

  override render(): ReactNode {
    return this.state.hasFailed ? <Fallback retry={() => this.setState({ hasFailed: false })} /> : this.props.children
  }
}
