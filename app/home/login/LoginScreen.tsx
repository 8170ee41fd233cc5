import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { SESSION_ENDED } from '../../common/auth/leaving/loginRequests'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import type { LoginLocation } from '../../common/records/metadata'
import { Button } from '../../common/ui/Button'
import { Field } from '../../common/ui/Field'
import { BusyPage } from '../../common/ui/Icon'
import { Input, Select } from '../../common/ui/inputs'
import { Notice } from '../../common/ui/Notice'
import type { Option } from '../../common/ui/option'
import { Card } from '../../common/ui/page'
import { SearchList } from '../../common/ui/SearchList'
import { ZkForm } from '../../common/uiHelper/forms/ZkForm'
import { LoginController, RESENT } from './loginController'

interface Parts {
  controller: LoginController
}

/** Any other message is a refusal. */
const KINDS: Readonly<Record<string, 'good' | 'wait'>> = { [RESENT]: 'good', [SESSION_ENDED]: 'wait' }

const Message = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { errorMessageTranslateKey: key, sentences, usableLocations } = controller
  const locations = usableLocations.map(({ display }) => display).join(', ')
  const place = useRef<HTMLDivElement>(null)
  // Beside an open keyboard little of the page is in sight: that which was pressed, and not what stands above it.
  useEffect(() => void (key && place.current?.scrollIntoView({ block: 'nearest' })), [key])
  if (!key) return null
  return (
    <div ref={place}>
      <Notice kind={KINDS[key] ?? 'bad'} role="alert">
        {sentences.map(sentence => (
          <p key={sentence}>{translate(sentence, { locations })}</p>
        ))}
      </Notice>
    </div>
  )
})

const Locale = observer(({ controller }: Parts) => {
  const label = useTranslate()('LOGIN_LABEL_SELECT_LOCALE_KEY')
  const { locales, selectedLocale } = controller
  if (locales.length === 0) return null
  return (
    <Select
      aria-label={label}
      className="narrow"
      options={locales.map(value => ({ value, label: value }))}
      value={selectedLocale}
      onChange={locale => locale && controller.selectLocale(locale)}
    />
  )
})

const Location = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { loginInfo, locations, locationIsMissing } = controller
  const toOption = (location: LoginLocation): Option<LoginLocation> => ({
    value: location,
    label: location.display ?? '',
    note: location.isSynced ? translate('LOGIN_LABEL_LOCATION_SYNCED') : undefined,
  })
  return (
    <Field
      label={translate('LOGIN_LABEL_LOCATION_KEY')}
      required
      error={locationIsMissing && translate('Location is required')}
    >
      <SearchList
        title={translate('Select Location')}
        placeholder={translate('LOGIN_MESSAGE_CHOOSE_LOCATION_KEY')}
        options={locations.map(toOption)}
        value={loginInfo.currentLocation && toOption(loginInfo.currentLocation)}
        onChange={option => controller.selectLocation(option?.value ?? null)}
        nothingFound={translate('LOGIN_LABEL_NO_LOCATION_FOUND')}
        // "Log in" may be the press that leaves the list, and must not lead to the last location instead.
        forgetsValue
      />
    </Field>
  )
})

/** Where the next try begins: the field takes the focus when an action ends with a word to the person. */
function useNextTry(controller: LoginController) {
  const field = useRef<HTMLInputElement>(null)
  const following = (act: () => Promise<void>) => async () => {
    await act()
    if (controller.errorMessageTranslateKey && !controller.locationIsMissing) field.current?.select()
  }
  return { field, following }
}

const Credentials = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { field, following } = useNextTry(controller)
  const { loginInfo } = controller
  return (
    <ZkForm className="stack" autofillable onSubmit={following(() => controller.login())}>
      <div className="line">
        <h1 className="grow">{translate('LOGIN_LABEL_LOGIN_KEY')}</h1>
        <Locale controller={controller} />
      </div>
      <Message controller={controller} />
      <Field label={translate('LOGIN_LABEL_USERNAME_KEY')} required>
        <Input
          name="username"
          autoComplete="username"
          autoCapitalize="none"
          autoFocus
          placeholder={translate('LOGIN_MESSAGE_ENTER_USERNAME_KEY')}
          value={loginInfo.username}
          onChange={text => {
            loginInfo.username = text
          }}
        />
      </Field>
      <Field label={translate('LOGIN_LABEL_PASSWORD_KEY')} required>
        <Input
          ref={field}
          type="password"
          name="password"
          autoComplete="current-password"
          placeholder={translate('LOGIN_MESSAGE_ENTER_PASSWORD_KEY')}
          value={loginInfo.password}
          onChange={text => {
            loginInfo.password = text
          }}
        />
      </Field>
      <Location controller={controller} />
      <Button type="submit" kind="main">
        {translate('LOGIN_LABEL_LOGIN_KEY')}
      </Button>
    </ZkForm>
  )
})

const OneTimePassword = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { field, following } = useNextTry(controller)
  const { loginInfo } = controller
  const label = translate('LOGIN_LABEL_ENTER_OTP_KEY')
  return (
    <ZkForm className="stack" onSubmit={following(() => controller.login())}>
      <h1>{translate('LOGIN_LABEL_LOGIN_KEY')}</h1>
      <p className="soft">{translate('LOGIN_LABEL_OTP_SENT')}</p>
      <Message controller={controller} />
      <Field label={label} required>
        <Input
          ref={field}
          type="password"
          name="otp"
          inputMode="numeric"
          autoComplete="one-time-code"
          autoFocus
          required
          placeholder={label}
          value={loginInfo.otp}
          onChange={text => {
            loginInfo.otp = text
          }}
        />
      </Field>
      <Button type="submit" kind="main">
        {translate('LOGIN_LABEL_SUBMIT_KEY')}
      </Button>
      <Button kind="quiet" onClick={following(() => controller.resendOTP())}>
        {translate('LOGIN_LABEL_RESEND_OTP')}
      </Button>
      <Button kind="quiet" onClick={() => controller.cancelOTP()}>
        {translate('LOGIN_LABEL_CANCEL_OTP')}
      </Button>
    </ZkForm>
  )
})

export const LoginScreen = screen(
  LoginController,
  observer(({ controller }: Parts) => {
    const translate = useTranslate()
    if (controller.isLoggedIn) return <BusyPage>{translate('LOGIN_LABEL_LOGGED_IN')}</BusyPage>
    return (
      <main className="alone">
        <Card>
          {controller.showOTP ? <OneTimePassword controller={controller} /> : <Credentials controller={controller} />}
        </Card>
      </main>
    )
  }),
)
