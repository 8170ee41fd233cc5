import { useSyncExternalStore } from 'react'
import type { Container } from './Container'
import { ControlRows } from './ControlRows'
import { FormContext, MarksContext } from './formContext'
import { NotificationContainer } from './NotificationContainer'

/** Draws a form. What is filled in belongs to the container, so the view may go and come back. */
export function Form({ container }: { container: Container }) {
  const { data, form, marked, collapse, notification } = useSyncExternalStore(container.subscribe, container.getState)
  return (
    <FormContext value={form}>
      <MarksContext value={marked}>
        <div>
          <NotificationContainer notification={notification} />
          <ControlRows controls={container.controls} records={data.children} enabled collapse={collapse} />
        </div>
      </MarksContext>
    </FormContext>
  )
}
