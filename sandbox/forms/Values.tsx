import { useSyncExternalStore } from 'react'
import { Card } from '../../app/common/ui/page'
import type { Container } from '../../app/components/zanvik-form-controls/src'

/** What a save would send now. */
export function Values({ container }: { container: Container }) {
  useSyncExternalStore(container.subscribe, container.getState)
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
