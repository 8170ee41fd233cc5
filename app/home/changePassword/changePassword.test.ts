import { asValue } from 'awilix'
import { expect, it, vi } from 'vitest'
import { runtimeServices } from '../../common/appFramework/runtimeServices'
import { createPage } from '../../common/page/createPage'
import { HttpFailure, NO_ANSWER } from '../../common/page/http/http'
import { pageServices } from '../../common/page/services'
import { uiHelperServices } from '../../common/uiHelper/uiHelperServices'
import type { HomeServices } from '../homeServices'
import { ChangePasswordController } from './changePasswordController'
import { passwordPoliciesOf } from './passwordPolicies'

const typed = { oldPassword: 'Nurse123', newPassword: 'Nurse124', confirmPassword: 'Nurse124' }

function open() {
  const changePassword = vi.fn(async () => undefined)
  const { services } = createPage<HomeServices>(pageServices, runtimeServices, uiHelperServices, {
    sessionService: asValue({ changePassword }),
  })
  const controller = new ChangePasswordController(services)
  const submit = (values: object) => {
    Object.assign(controller.loginInfo, values)
    return controller.changePassword()
  }
  return { controller, submit, changePassword, messages: services.messagingService.messages }
}

it('sends a password that was typed twice alike, and then empties the form', async () => {
  const { controller, submit, changePassword, messages } = open()
  await submit({ ...typed, oldPassword: '' })
  await submit({ ...typed, confirmPassword: 'Nurse125' })
  expect([controller.passwordDoesNotMatch, changePassword.mock.calls]).toEqual([true, []])
  await submit(typed)
  expect(changePassword).toHaveBeenCalledExactlyOnceWith('', 'Nurse123', 'Nurse124')
  expect([controller.passwordDoesNotMatch, { ...controller.loginInfo }]).toEqual([
    false,
    { oldPassword: '', newPassword: '', confirmPassword: '' },
  ])
  expect(messages.info).toMatchObject([{ value: 'CHANGE_PASSWORD_SUCCESSFUL_MESSAGE' }])
})

it('keeps what was typed when the server gives no answer, and says so', async () => {
  const { controller, submit, changePassword, messages } = open()
  changePassword.mockRejectedValueOnce(new HttpFailure(NO_ANSWER, undefined, '/password'))
  await submit(typed)
  expect([{ ...controller.loginInfo }, messages.error[0]?.value]).toEqual([typed, 'SERVER_NOT_REACHED_KEY'])
})

it('lists the rules that apply, each in its place', () => {
  const rules = (properties: Record<string, string>) => passwordPoliciesOf(properties).passwordPolicies
  const [regex, digit, user, length] = ['CustomRegex', 'RequiresDigit', 'CannotMatchUsername', 'MinimumLength'].map(
    name => `security.password${name}`,
  )
  expect(rules({ [`${regex}`]: '[a-z]+', [`${digit}`]: 'true', [`${user}`]: 'true' })).toEqual([
    'PASSWORD_SHOULD_NOT_MATCH_USER_NAME',
    'PASSWORD_SHOULD_MATCH_THE_REGEX',
    'PASSWORD_SHOULD_CONTAIN_DIGITS',
  ])
  expect(
    passwordPoliciesOf({ [`${regex}`]: '', [`${digit}`]: 'yes', [`${length}`]: '8', unknown: 'true' }),
  ).toMatchObject({
    passwordPolicies: ['PASSWORD_SHOULD_BE_MINIMUM_CHARACTERS'],
    passwordLength: '8',
  })
})
