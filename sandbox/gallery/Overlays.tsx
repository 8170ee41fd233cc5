import { useState } from 'react'
import { Button } from '../../app/common/ui/Button'
import { Dialog } from '../../app/common/ui/Dialog'
import { LoadNote } from '../../app/common/ui/LoadNote'
import { Menu } from '../../app/common/ui/Menu'
import { Notice } from '../../app/common/ui/Notice'
import { Outcome } from '../../app/common/ui/Outcome'
import { Card } from '../../app/common/ui/page'
import {
  type Notice as FormNotice,
  NotificationContainer,
} from '../../app/components/zanvik-form-controls/src/components/NotificationContainer'
import '../../app/components/zanvik-form-controls/styles/notices.css'
import { services } from './services'

const States = () => (
  <>
    <Card title="Notices">
      <Notice kind="good">Data Synced Successfully</Notice>
      <Notice kind="wait">Three records wait to be sent.</Notice>
      <Notice kind="bad" actions={<Button>OK</Button>}>
        The user name or the password is wrong.
      </Notice>
    </Card>
    <Card title="How a load ends">
      <LoadNote state="loading">Loading…</LoadNote>
      <LoadNote state="empty">No diagnoses for this patient.</LoadNote>
      <LoadNote state="failed" action={<Button>Try again</Button>}>
        This could not be loaded.
      </LoadNote>
      <LoadNote state="needsServer" action={<Button>Try again</Button>}>
        This needs the server, which does not answer.
      </LoadNote>
      <LoadNote state="notOnDevice">A device can't show this. The online client does.</LoadNote>
    </Card>
    <Card title="Progress">
      <p className="line">
        <span className="tag good">Sent</span>
        <span className="tag wait">Waiting</span>
        <span className="tag bad">Refused</span>
        <span className="tag">Closed</span>
      </p>
      <label>
        120 of 200 patients
        <progress value={120} max={200} />
      </label>
    </Card>
  </>
)

export function Overlays() {
  const [open, setOpen] = useState<'free' | 'firm' | 'outcome' | null>(null)
  const close = () => setOpen(null)
  const [notice, setNotice] = useState<FormNotice>()
  return (
    <>
      <States />
      <Card title="Menus and dialogs">
        <div className="line">
          <Menu label="Account">
            <li>
              <span>Asha Karki</span>
            </li>
            <li>
              <button type="button">Change password</button>
            </li>
            <li>
              <button type="button" className="danger">
                Log out
              </button>
            </li>
          </Menu>
          <Button onClick={() => setOpen('free')}>Dialog</Button>
          <Button onClick={() => setOpen('firm')}>Dialog that needs an answer</Button>
          <Button onClick={() => setOpen('outcome')}>End of a long task</Button>
          <Button onClick={() => services.messagingService.showMessage('error', 'The record could not be saved.')}>
            Error message
          </Button>
          <Button onClick={() => setNotice({ message: 'Failed to fetch location data', type: 'error' })}>
            Notice of a form
          </Button>
        </div>
      </Card>
      <NotificationContainer notification={notice} />
      {open === 'free' && (
        <Dialog title="Allergies" onClose={close} closeLabel="Close">
          <p>None recorded.</p>
        </Dialog>
      )}
      {open === 'outcome' && (
        <Outcome
          kind="good"
          text="Data Sync Complete"
          action={
            <Button kind="main" onClick={close}>
              OK
            </Button>
          }
        />
      )}
      {open === 'firm' && (
        <Dialog
          actions={
            <>
              <Button onClick={close}>Cancel</Button>
              <Button kind="main" danger onClick={close}>
                Delete
              </Button>
            </>
          }
        >
          <p>Delete everything on this device?</p>
        </Dialog>
      )}
    </>
  )
}
