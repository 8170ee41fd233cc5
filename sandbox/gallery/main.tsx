import { useSyncExternalStore } from 'react'
import { createRoot } from 'react-dom/client'
import { MessagesArea } from '../../app/common/page/messages/messagesArea'
import { ServicesContext } from '../../app/common/page/screen'
import { Button } from '../../app/common/ui/Button'
import '../../app/common/ui/look.css'
import { Menu } from '../../app/common/ui/Menu'
import { Bar, IconLink, Tabs } from '../../app/common/ui/page'
import { ConfirmBoxes } from '../../app/common/uiHelper/leaving/confirmBox'
import { Configuration } from './Configuration'
import { Controls } from './Controls'
import { Lists } from './Lists'
import { Overlays } from './Overlays'
import { services, textsAreThere } from './services'
import { Widgets } from './Widgets'

const parts = [
  { key: 'controls', label: 'Controls', Part: Controls },
  { key: 'lists', label: 'Lists', Part: Lists },
  { key: 'overlays', label: 'Messages and dialogs', Part: Overlays },
  { key: 'widgets', label: 'Widgets', Part: Widgets },
  { key: 'configuration', label: 'Scripts and markup', Part: Configuration },
] as const

function followAddress(changed: () => void) {
  window.addEventListener('hashchange', changed)
  return () => window.removeEventListener('hashchange', changed)
}

function Gallery() {
  const address = useSyncExternalStore(followAddress, () => window.location.hash)
  const { key, Part } = parts.find(part => `#${part.key}` === address) ?? parts[0]
  return (
    <ServicesContext value={services}>
      <MessagesArea />
      <Bar
        title="The plain set"
        subtitle="Every component in its states"
        start={<IconLink href="/" icon="fa-home" label="Browser app" />}
      >
        <Menu label="Parts of this page" icon="fa-bars">
          {parts.map(part => (
            <li key={part.key}>
              <a href={`#${part.key}`}>{part.label}</a>
            </li>
          ))}
        </Menu>
        <Button kind="main" onClick={() => services.messagingService.showMessage('info', 'Saved')}>
          Save
        </Button>
      </Bar>
      <Tabs label="Parts" current={key} tabs={parts} onChoose={chosen => window.location.assign(`#${chosen}`)} />
      <main>
        <Part />
      </main>
      <ConfirmBoxes />
    </ServicesContext>
  )
}

const element = document.getElementById('page')
if (element) void textsAreThere().then(() => createRoot(element).render(<Gallery />))
