import { useEffect, useReducer } from 'react'
import { Card } from '../../app/common/ui/page'
import type { OpenForm } from './openForm'

/** What a save would send now. The form tells nobody of a change, but each can be seen. */
export function Values({ form: { element, container } }: { form: OpenForm }) {
  const [, look] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    const observer = new MutationObserver(look)
    observer.observe(element, { subtree: true, childList: true, characterData: true, attributes: true })
    // A list tells of a choice after its input, and what it shows is no attribute.
    for (const type of ['input', 'change']) element.addEventListener(type, look)
    return () => {
      observer.disconnect()
      for (const type of ['input', 'change']) element.removeEventListener(type, look)
    }
  }, [element])
  const { observations, errors = [] } = container.getValue()
  return (
    <Card title="What a save would send">
      <h3>{errors.length ? 'Errors' : 'No errors'}</h3>
      {errors.length > 0 && <pre data-testid="errors">{JSON.stringify(errors, null, 2)}</pre>}
      <h3>{observations.length} observations</h3>
      <pre data-testid="observations" className="small scroll">
        {JSON.stringify(observations, null, 2)}
      </pre>
    </Card>
  )
}
