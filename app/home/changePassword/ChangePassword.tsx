import { observer } from 'mobx-react-lite'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Field } from '../../common/ui/Field'
import { Input } from '../../common/ui/inputs'
import { Card } from '../../common/ui/page'
import { ZkForm } from '../../common/uiHelper/forms/ZkForm'
import { HomeBar } from '../HomeBar'
import './changePassword.css'
import { ChangePasswordController } from './changePasswordController'

interface Parts {
  controller: ChangePasswordController
}

const FIELDS = [
  { name: 'oldPassword', label: 'OLD_PASSWORD', placeholder: 'OLD_LABEL_PASSWORD', autoComplete: 'current-password' },
  { name: 'newPassword', label: 'NEW_PASSWORD', placeholder: 'NEW_LABEL_PASSWORD', autoComplete: 'new-password' },
  {
    name: 'confirmPassword',
    label: 'CONFIRM_PASSWORD',
    placeholder: 'CONFIRM_LABEL_PASSWORD',
    autoComplete: 'new-password',
  },
] as const

const Form = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { hasColon, loginInfo, passwordDoesNotMatch, username } = controller
  const errors: Partial<Record<keyof typeof loginInfo, string | false>> = {
    newPassword: hasColon && translate('PASSWORD_WITH_COLON_KEY'),
    confirmPassword: passwordDoesNotMatch && translate('PASSWORD_DOESNOT_MATCH_WITH_NEW_PASSWORD'),
  }
  return (
    <ZkForm className="stack" onSubmit={() => controller.changePassword()}>
      <Field label={translate('LOGIN_LABEL_USERNAME_KEY')}>
        <Input value={username} autoComplete="username" />
      </Field>
      {FIELDS.map(({ name, label, placeholder, autoComplete }) => (
        <Field key={name} label={translate(label)} required error={errors[name]}>
          <Input
            type="password"
            required
            autoComplete={autoComplete}
            placeholder={translate(placeholder)}
            value={loginInfo[name]}
            onChange={text => {
              loginInfo[name] = text
            }}
          />
        </Field>
      ))}
      <div className="line">
        <Button type="submit" kind="main">
          {translate('CHANGE_PASSWORD_BUTTON')}
        </Button>
        <Button onClick={() => controller.redirectToHomePage()}>{translate('CANCEL')}</Button>
      </div>
    </ZkForm>
  )
})

const Policies = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { passwordPolicies, passwordLength, passwordRegex } = controller.policies
  if (passwordPolicies.length === 0) return null
  return (
    <Card title={translate('PASSWORD_POLICY_HEADER')}>
      <ol className="policies">
        {passwordPolicies.map(key => (
          <li key={key}>{translate(key, { length: passwordLength, regex: passwordRegex })}</li>
        ))}
      </ol>
    </Card>
  )
})

export const ChangePassword = screen(
  ChangePasswordController,
  observer(({ controller }: Parts) => (
    <>
      <HomeBar title={useTranslate()('CHANGE_PASSWORD')} />
      <main>
        <div className="cols">
          <Card>
            <Form controller={controller} />
          </Card>
          <Policies controller={controller} />
        </div>
      </main>
    </>
  )),
)
