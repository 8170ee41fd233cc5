import { useSyncExternalStore } from 'react'
import type { Container } from './Container'
import { ControlRows } from './ControlRows'
import { FormContext, MarksContext, RefusalContext } from './formContext'
import { NotificationContainer } from './NotificationContainer'

/** Draws a form. What is filled in belongs to the container, so the view may go and come back. */
export function Form({ container }: { container: Container }) {
  const state = useSyncExternalStore(container.subscribe, container.getState)
  const { data, form, marked, refusal, collapse, notification } = state
  return (
    <FormContext value={form}>
      <MarksContext value={marked}>
        <RefusalContext value={refusal}>
          <div>
            <NotificationContainer notification={notification} />
            <ControlRows controls={container.controls} records={data.children} enabled collapse={collapse} />
          </div>
        </RefusalContext>
      </MarksContext>
    </FormContext>
  )
}
