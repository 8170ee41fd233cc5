import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { titleTranslate } from '../../common/i18n/titleTranslate'
import { useServices } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { LinkButton } from '../../common/ui/Button'
import { Menu, MenuAction, MenuFact } from '../../common/ui/Menu'
import { Notice } from '../../common/ui/Notice'
import { Bar, IconLink } from '../../common/ui/page'
import { AppUpdateButton } from '../../common/uiHelper/appUpdate'
import { HeadSync } from '../../common/uiHelper/HeadSync'
import { SaveConfirmation } from '../../common/uiHelper/leaving/SaveConfirmation'
import { Constants } from '../constants'
import type { LeavePrompt } from '../form/leavePrompt'
import type { RegistrationServices } from '../registrationServices'
import { NavigationController } from './navigationController'

interface Parts {
  controller: NavigationController
}

const Links = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  return (
    <nav className="line">
      {controller.extensions.map(extension => (
        <LinkButton
          key={extension.id}
          kind="quiet"
          icon={extension.icon}
          href={controller.addressOf(extension)}
          accessKey={extension.shortcutKey && translate(extension.shortcutKey)}
        >
          {titleTranslate(translate, extension)}
        </LinkButton>
      ))}
    </nav>
  )
})

const UserMenu = observer(({ controller, leavePrompt }: Parts & Pick<LayoutProps, 'leavePrompt'>) => {
  const translate = useTranslate()
  return (
    <Menu label={translate('USER_MENU_KEY')} icon="fa-user-circle" className="btn-user-info">
      <MenuFact icon="fa-user" text={controller.currentUser?.username} />
      <MenuFact icon="fa-map-marker" text={controller.currentUser?.currentLocation} />
      <MenuAction icon="fa-sign-out" onClick={() => controller.logOut(leavePrompt)}>
        {translate('REGISTRATION_LABEL_LOGOUT')}
      </MenuAction>
    </Menu>
  )
})

const Question = observer(
  ({ prompt }: { prompt: LeavePrompt }) =>
    prompt.isOpen && (
      <SaveConfirmation onDontSave={() => prompt.continueWithoutSaving()} onCancel={() => prompt.cancelTransition()} />
    ),
)

interface LayoutProps {
  /** The screen's own buttons in the header. */
  headerExtension?: ReactNode
  /** Of a screen with a form: every way out goes through it. */
  leavePrompt?: LeavePrompt
  children: ReactNode
}

/** The header, and under it the screen. */
export function Layout({ headerExtension, leavePrompt, children }: LayoutProps) {
  const translate = useTranslate()
  const services = useServices<RegistrationServices>()
  const [controller] = useState(() => new NavigationController(services))
  const home = (
    <IconLink
      href={Constants.launcher}
      accessKey="h"
      icon="fa-home"
      label={translate('HOME_KEY')}
      onClick={event => leavePrompt?.onHomeNavigate(event)}
    />
  )
  return (
    <div className="registration">
      <Bar title={translate('REGISTRATION_TITLE_KEY')} start={home}>
        <Links controller={controller} />
        {headerExtension}
        <AppUpdateButton />
        <HeadSync>
          <span className="wide-only">{translate('REGISTRATION_LABEL_SYNC')}</span>
        </HeadSync>
        <UserMenu controller={controller} leavePrompt={leavePrompt} />
      </Bar>
      {children}
      {leavePrompt && <Question prompt={leavePrompt} />}
    </div>
  )
}

export const NotImplemented = () => (
  <Layout>
    <main>
      <Notice>{useTranslate()('REGISTRATION_LABEL_FEATURE_NOT_IMPLEMENTED')}</Notice>
    </main>
  </Layout>
)
