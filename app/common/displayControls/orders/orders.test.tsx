import { fireEvent, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { begin } from '../../page/screen'
import { aClinic, inpatient, textOf } from '../frame/testControls'
import { OrdersControl } from './OrdersControl'
import { PacsController } from './pacsController'

const inputs = { patient: inpatient, section: { title: 'X-rays' }, orderType: 'Radiology Order' }

it('lists orders with what fulfils them, or only that', async () => {
  const { settled, show } = await aClinic('online')
  expect((await show(<OrdersControl {...inputs} />)).text).toMatch(
    /X-Ray Chest ✓ .* Shadow over the right lower lobe. No fluid. X-Ray Spine/,
  )
  fireEvent.click(screen.getByRole('button', { name: /X-Ray Spine/ }))
  await settled()
  expect(textOf(document.body)).toContain('ORDER_NOT_FULFILLED_KEY')
  const { text } = await show(<OrdersControl {...inputs} config={{ showHeader: false, showGroupDateTime: false }} />)
  expect(text).toBe('X-rays Radiology Result Impression Shadow over the right lower lobe. No fluid.')
  const chosen = { conceptNames: ['X-Ray Chest'], showGroupDateTime: false }
  expect((await show(<OrdersControl {...inputs} config={chosen} />)).text).toMatch(/Chest .* Shadow over the right/)
})

it('opens an image only when the archive has it, at an address that the values cannot bend', async () => {
  const { page } = await aClinic('online')
  const opened = vi.spyOn(window, 'open').mockReturnValue(null)
  const order = { concept: { uuid: 'c', name: 'X-Ray Chest', shortName: 'Chest' }, orderNumber: '7&all=1' }
  const press = async (pacsImageUrl: string | undefined, answer: () => Promise<Response>, isLeft = false) => {
    const archive = vi.fn((_: string, __: RequestInit) => answer())
    vi.stubGlobal('fetch', archive)
    page.messagingService.clearAll()
    opened.mockClear()
    const patient = { uuid: 'p', identifier: '../A 1' }
    const controller = new PacsController(page, { ...inputs, patient, config: { pacsImageUrl } })
    const leave = begin(controller, page)
    const opening = controller.openImage(order)
    if (isLeft) leave()
    await opening
    return {
      asked: archive.mock.calls[0],
      opened: opened.mock.calls[0],
      said: JSON.stringify(page.messagingService.messages),
    }
  }
  const template = 'https://archive.example/{{patientID}}?order={{orderNumber}}'
  const address = 'https://archive.example/..%2FA%201?order=7%26all%3D1'
  const found = async () => new Response(null)
  expect(await press(template, found)).toMatchObject({
    asked: [address, { method: 'HEAD', credentials: 'omit' }],
    opened: [address, '_blank', 'noopener'],
  })
  const missing = { opened: undefined, said: expect.stringContaining('NO_IMAGE_YET_KEY') }
  expect(await press(template, async () => new Response(null, { status: 401 }))).toMatchObject(missing)
  expect(await press(template, () => Promise.reject(new TypeError('Failed to fetch')))).toMatchObject(missing)
  const nothing = { opened: undefined, said: expect.not.stringContaining('NO_IMAGE_YET_KEY') }
  for (const answer of [found, async () => new Response(null, { status: 404 })])
    expect(await press(template, answer, true)).toMatchObject(nothing)
  for (const unfit of ['javascript:alert(1)', undefined])
    expect(await press(unfit, found)).toMatchObject({ ...missing, asked: undefined })

  vi.stubGlobal('fetch', found)
  const late = new PacsController(page, { ...inputs, config: { pacsImageUrl: 'https://archive.example/1' } })
  begin(late, page)
  vi.stubGlobal('navigator', Object.create(navigator, { userActivation: { value: { isActive: false } } }))
  opened.mockClear()
  await late.openImage(order)
  expect([opened.mock.calls, [...late.links.values()]]).toEqual([[], ['https://archive.example/1']])
})
