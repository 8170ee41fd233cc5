import { useTranslate } from '../../common/page/translation'

/** What stays of an address that only prints: a browser closes no window that the person has opened. */
export const PrintWindow = () => (
  <main className="alone">
    <h1>{useTranslate()('PRINT_WINDOW_KEY')}</h1>
  </main>
)
