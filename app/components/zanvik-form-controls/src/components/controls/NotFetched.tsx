import type { TranslatedText } from '../../contracts'
import { useForm } from '../formContext'
import { texts } from '../texts'

/** Says in place that something is kept on the server and did not come. */
export function NotFetched({ text, onRetry }: { text: TranslatedText; onRetry: () => void }) {
  const { translate } = useForm()
  return (
    <div className="form-builder-not-fetched">
      <p>{translate(text)}</p>
      <button type="button" className="button" onClick={onRetry}>
        {translate(texts.tryAgain)}
      </button>
    </div>
  )
}
