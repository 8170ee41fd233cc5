import { afterEach, expect, it, vi } from 'vitest'
import { aDevice } from '../../../tests/device/testDevice'
import { ChangePasswordController } from './changePasswordController'
import { passwordPoliciesOf } from './passwordPolicies'

const typed = { oldPassword: 'Nurse123', newPassword: 'Nurse124', confirmPassword: 'Nurse124' }

afterEach(() => void vi.useRealTimers())

async function open() {
  const device = await aDevice({ platform: 'online' })
  const services = await device.logIn('nurse')
  const controller = new ChangePasswordController(services)
  const submit = (values: object) => {
    Object.assign(controller.loginInfo, values)
    return controller.changePassword()
  }
  return { controller, submit, server: device.server, messages: services.messagingService.messages }
}

it('sends a password that was typed twice alike, and then empties the form', async () => {
  const { controller, submit, server, messages } = await open()
  const password = () => server.hospital.accounts.find(({ username }) => username === 'nurse')?.password
  await submit({ ...typed, oldPassword: '' })
  await submit({ ...typed, newPassword: 'Nurse:124', confirmPassword: 'Nurse:124' })
  await submit({ ...typed, confirmPassword: 'Nurse125' })
  expect([controller.passwordDoesNotMatch, server.journal.sentTo('/password')]).toEqual([true, []])
  await submit(typed)
  expect([password(), controller.passwordDoesNotMatch, { ...controller.loginInfo }]).toEqual([
    'Nurse124',
    false,
    { oldPassword: '', newPassword: '', confirmPassword: '' },
  ])
  expect(messages.info).toMatchObject([{ value: 'CHANGE_PASSWORD_SUCCESSFUL_MESSAGE' }])
})

it('says that the server has refused a password, and why if it tells, but not that it has failed', async () => {
  const { submit, server, messages } = await open()
  const errors = () => messages.error.map(({ value }) => value)
  await submit({ ...typed, oldPassword: 'wrong' })
  expect(errors()).toEqual(['PASSWORD_REFUSED_KEY'])
  const body = { error: { message: 'Password is too short' } }
  server.faults.add({ request: 'POST */password', status: 400, body })
  await submit(typed)
  expect(errors()).toEqual(['Password is too short'])
})

it.each([{ cut: true }, { delay: 3_600_000 }])(
  'keeps what was typed and says so when no answer comes: %j',
  async fault => {
    const { controller, submit, server, messages } = await open()
    vi.useFakeTimers()
    server.faults.add({ request: 'POST */password', ...fault })
    const ended = vi.fn()
    void submit(typed).then(ended)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(ended).toHaveBeenCalled()
    expect([{ ...controller.loginInfo }, messages.error[0]?.value]).toEqual([typed, 'SERVER_NOT_REACHED_KEY'])
  },
)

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
