import { useState } from 'react'
import { Button } from '../../app/common/ui/Button'
import { Dialog } from '../../app/common/ui/Dialog'
import { Menu } from '../../app/common/ui/Menu'
import { Notice } from '../../app/common/ui/Notice'
import { Card } from '../../app/common/ui/page'

const DELETE = 'Delete everything on this device?'

export function Overlays() {
  const [open, setOpen] = useState<'free' | 'firm' | null>(null)
  const close = () => setOpen(null)
  return (
    <>
      <Card title="Notices">
        <Notice kind="good">Data Synced Successfully</Notice>
        <Notice kind="wait">Three records wait to be sent.</Notice>
        <Notice kind="bad" role="alert" actions={<Button>OK</Button>}>
          The user name or the password is wrong.
        </Notice>
      </Card>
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
        </div>
      </Card>
      {open === 'free' && (
        <Dialog title="Allergies" onClose={close} closeLabel="Close">
          <p>None recorded.</p>
        </Dialog>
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
          <p>{DELETE}</p>
        </Dialog>
      )}
    </>
  )
}
