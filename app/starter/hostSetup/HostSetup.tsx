/*
 * Shows a form that asks for the address of the host. The controller holds the text and the
 * message: typing passes the text to it, so sending the form needs no arguments. As an observer,
 * the component is drawn again when either of them changes.
 */
import { observer } from 'mobx-react-lite'
import { type FormEvent, useEffect } from 'react'
import { Button } from '../../common/ui/Button'
import { Field } from '../../common/ui/Field'
import { Input } from '../../common/ui/inputs'
import { Notice } from '../../common/ui/Notice'
import { Card } from '../../common/ui/page'
import type { HostController } from './hostController'

export const HostSetup = observer(({ controller }: { controller: HostController }) => {
  // React gets whatever `start` returns, so that must be nothing or a cleanup function.
  useEffect(() => controller.start(), [controller])
  const submit = (event: FormEvent) => {
    // Otherwise the browser would send the form itself and load the page anew. As the form has
    // `noValidate`, an empty field reaches the controller too.
    event.preventDefault()
    controller.submit()
  }
  return (
    <main className="alone">
      <Card>
        <h1>Zanvik Setup</h1>
        <p className="soft">Please provide Zanvik instance's IP or hostname to continue with setup</p>
        {controller.message && (
          <Notice kind="bad" role="alert">
            {controller.message}
          </Notice>
        )}
        <form className="stack" onSubmit={submit} noValidate>
          <Field
            label="Hostname / IP Address"
            required
            hint="Such as clinic.example.org or 192.168.1.10, without a port or blanks"
          >
            <Input
              name="ipValue"
              value={controller.ipValue}
              onChange={text => controller.type(text)}
              placeholder="Please Enter IP:port"
              inputMode="url"
              autoCapitalize="none"
              autoComplete="off"
              spellCheck={false}
            />
          </Field>
          <Button type="submit" kind="main" accessKey="e">
            <span>
              <u>E</u>nter
            </span>
          </Button>
        </form>
      </Card>
    </main>
  )
})
