import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Fragment, type ReactNode, StrictMode } from 'react'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import type { TestPlatform } from '../../../../tests/device/testDevice'
import { aFormPage, saved } from '../../conceptSet/testForms'
import { ImageObservation } from '../../domain/obs/imageObservation'
import { ServicesContext } from '../../page/screen'
import type { ObservationRecord } from '../../records/encounter'
import {
  ZkGalleryItem,
  ZkImageObservationGalleryItems,
  ZkLazyImageObservationGalleryItems,
  ZkObservationGalleryItem,
} from './items'
import { ZkGallery } from './ZkGallery'

afterEach(cleanup)

const picture = (path: string) => ({ ...saved('Consultation Picture', path), uuid: path })
const shown = () => screen.getByRole('dialog').querySelector('img, iframe')?.getAttribute('src')
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))

/** A strict mode takes each new picture away for a moment. */
async function aGallery(platform?: TestPlatform, Mode: typeof StrictMode = StrictMode) {
  const setting = await aFormPage({ platform })
  const { rerender } = render(null)
  const draw = (items: ReactNode, accessImpression = false) =>
    rerender(
      <Mode>
        <ServicesContext value={setting.page}>
          <ZkGallery patient={setting.patient} accessImpression={accessImpression}>
            {items}
          </ZkGallery>
        </ServicesContext>
      </Mode>,
    )
  return { ...setting, draw }
}

it('opens at the pressed picture, holds each once, and goes round through all', async () => {
  const { draw } = await aGallery()
  const items = () =>
    ['a.png', 'b #1.png', 'second.png'].map(path => (
      <ZkObservationGalleryItem key={path} observation={picture(path)}>
        {path}
      </ZkObservationGalleryItem>
    ))
  draw(items())
  draw(items())
  await press('b #1.png')
  expect(screen.getByText('(2 GALLERY_OF_KEY 3)')).toBeTruthy()
  const seen = [shown()]
  for (const key of ['{ArrowRight}', '{ArrowRight}', '{ArrowLeft}']) {
    const last = screen.getByRole('img')
    await userEvent.keyboard(key)
    seen.push(shown())
    // The browser would go on showing the last X-ray above the particulars of this one until it has come.
    expect(last.isConnected).toBe(false)
  }
  const files = ['b%20%231.png', 'second.png', 'a.png', 'second.png']
  expect(seen).toEqual(files.map(file => `/document_images/${file}`))
})

it('goes round through the albums of all visits, and loses what is deleted while it is open', async () => {
  const { draw } = await aGallery()
  const items = (own: readonly string[], visits: readonly string[]) => (
    <>
      {own.map(path => (
        <ZkObservationGalleryItem key={path} observation={picture(path)}>
          {path}
        </ZkObservationGalleryItem>
      ))}
      {visits.map(visit => (
        <ZkGalleryItem key={visit} image={{ encodedValue: `/${visit}.png` }} visitUuid={visit} visitOrder={9} />
      ))}
    </>
  )
  draw(items(['a.png', 'b.png'], ['first', 'second', 'third']))
  await press('b.png')
  const seen = [shown()]
  const turn = async (key: string) => {
    await userEvent.keyboard(key)
    seen.push(shown())
  }
  await turn('{ArrowRight}')
  draw(items(['a.png', 'b.png'], ['second', 'third']))
  seen.push(shown())
  draw(items(['b.png'], ['second', 'third']))
  expect(screen.getByText('(2 GALLERY_OF_KEY 3)')).toBeTruthy()
  for (const key of ['{ArrowRight}', '{ArrowRight}', '{ArrowLeft}']) await turn(key)
  const [b, first, second, third] = ['/document_images/b.png', '/first.png', '/second.png', '/third.png']
  expect(seen).toEqual([b, first, second, third, b, third])
})

it('stays at its picture when a form that comes late draws that in another place', async () => {
  const { draw } = await aGallery('online', Fragment)
  const item = (path: string) => <ZkObservationGalleryItem observation={picture(path)}>{path}</ZkObservationGalleryItem>
  const drawn = (Place: 'div' | 'section') => [<Place key="a">{item('a.png')}</Place>, <p key="b">{item('b.png')}</p>]
  draw(drawn('div'))
  await press('a.png')
  draw(drawn('section'))
  expect([shown(), screen.getByText(/GALLERY_OF_KEY/).textContent]).toEqual([
    '/document_images/a.png',
    '(1 GALLERY_OF_KEY 2)',
  ])
})

it('opens only once its pictures are known, at the wanted one', async () => {
  const { draw } = await aGallery()
  const [first, second] = ['a.png', 'b.png'].map(path => new ImageObservation(picture(path)))
  let arrive = (_: ImageObservation[]) => {}
  const promise = new Promise<ImageObservation[]>(resolve => (arrive = resolve))
  draw(
    <ZkLazyImageObservationGalleryItems promise={promise} index={second}>
      Documents
    </ZkLazyImageObservationGalleryItems>,
  )
  await press('Documents')
  expect(screen.queryByRole('dialog')).toBeNull()
  await act(async () => arrive([first, second] as ImageObservation[]))
  await press('Documents')
  expect(shown()).toBe('/document_images/b.png')
})

it('says that it has no pictures, and closes when the page moves on', async () => {
  const { draw, page } = await aGallery()
  draw(<ZkImageObservationGalleryItems list={[]}>Documents</ZkImageObservationGalleryItems>)
  await press('Documents')
  await userEvent.keyboard('{ArrowRight}')
  expect(screen.getByText('GALLERY_EMPTY_KEY')).toBeTruthy()
  page.router.stateRegistry.register({ name: 'elsewhere' })
  await act(() => page.router.stateService.go('elsewhere'))
  expect([screen.queryByRole('dialog'), document.body.className]).toEqual([null, ''])
  page.router.dispose()
})

it('names who has recorded a picture', async () => {
  const { draw, page, patient } = await aGallery()
  const observations = [{ ...picture('a.png'), uuid: undefined }]
  await page.encounterService.create({ patientUuid: patient.uuid, observations })
  const { data } = await page.observationsService.fetch(patient.uuid, ['Consultation Picture'])
  draw(<ZkObservationGalleryItem observation={data[0] as ObservationRecord}>X-ray</ZkObservationGalleryItem>)
  await press('X-ray')
  expect(screen.getByText('Prakash Dhami')).toBeTruthy()
})

async function openImpressions(platform?: TestPlatform) {
  const gallery = await aGallery(platform)
  const { page, patient } = gallery
  await page.configurations.load(['encounterConfig', 'radiologyImpressionConfig'])
  const encounterTypeUuid = page.configurations.encounterConfig().getConsultationEncounterTypeUuid()
  const observations = ['a.png', 'b.png'].map(path => ({ ...picture(path), uuid: undefined }))
  const { data } = await page.encounterService.create({ patientUuid: patient.uuid, encounterTypeUuid, observations })
  const list = (data.observations as ObservationRecord[]).map(each => new ImageObservation(each))
  gallery.draw(<ZkImageObservationGalleryItems list={list}>X-rays</ZkImageObservationGalleryItems>, true)
  await press('X-rays')
  await press('GALLERY_IMPRESSIONS_KEY')
  return gallery
}

it('saves an impression against its picture, and keeps the text when that fails', async () => {
  const { device } = await openImpressions()
  const text = screen.getByRole<HTMLTextAreaElement>('textbox')
  await userEvent.type(text, ' {Enter}')
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'GALLERY_ADD_IMPRESSION_KEY' }).disabled).toBe(true)
  await userEvent.clear(text)
  await userEvent.type(text, 'Clear lungs{ArrowRight}')
  const restore = device.loseServer()
  await press('GALLERY_ADD_IMPRESSION_KEY')
  expect((await screen.findByRole('alert')).textContent).toBe('GALLERY_IMPRESSION_NOT_SAVED_KEY')
  expect([text.value, shown()]).toEqual(['Clear lungs', '/document_images/a.png'])
  restore()
  await press('GALLERY_ADD_IMPRESSION_KEY')
  await screen.findByText('Clear lungs', { selector: 'p *' })
  expect([text.value, screen.queryByRole('alert')]).toEqual(['', null])
  expect(screen.getByTitle('GALLERY_HAS_IMPRESSION_KEY')).toBeTruthy()
  await press('GALLERY_NEXT_KEY')
  expect(screen.queryByText(/Clear lungs/)).toBeNull()
})

it('asks before the viewer closes, or another screen opens, over an impression that is not saved', async () => {
  const { page } = await openImpressions()
  const mayLose = vi.spyOn(window, 'confirm').mockReturnValue(false)
  onTestFinished(() => mayLose.mockRestore())
  page.router.stateRegistry.register({ name: 'elsewhere' })
  page.router.stateService.defaultErrorHandler(() => undefined)
  const goElsewhere = () => act(() => page.router.stateService.go('elsewhere').catch(() => undefined))
  await userEvent.type(screen.getByRole('textbox'), 'Clear lungs')
  fireEvent(screen.getByRole('dialog'), new Event('cancel'))
  await goElsewhere()
  expect([mayLose.mock.calls.length, page.router.globals.current.name]).toEqual([2, ''])
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Clear lungs')

  mayLose.mockReturnValue(true)
  await press('BACK_LINK_KEY')
  expect([screen.queryByRole('dialog'), page.session.unsaved]).toEqual([null, false])
  await goElsewhere()
  expect([mayLose.mock.calls.length, page.router.globals.current.name]).toEqual([3, 'elsewhere'])
  page.router.dispose()
})

it('tells on the page of an impression that was not saved, for those who have closed the viewer meanwhile', async () => {
  const { device, page } = await openImpressions()
  await userEvent.type(screen.getByRole('textbox'), 'Clear lungs')
  let end = () => {}
  const until = new Promise<void>(done => {
    end = done
  })
  device.server.faults.add({ request: 'POST *zanvikencounter', until, cut: true })
  await press('GALLERY_ADD_IMPRESSION_KEY')
  await press('BACK_LINK_KEY')
  end()
  await vi.waitFor(() =>
    expect(page.messagingService.messages.error).toMatchObject([{ value: 'GALLERY_IMPRESSION_NOT_SAVED_KEY' }]),
  )
  await press('X-rays')
  await press('GALLERY_IMPRESSIONS_KEY')
  expect([screen.getByRole('textbox'), page.session.unsaved]).toMatchObject([{ value: 'Clear lungs' }, true])
})

it('an impression stands once when the answer to its first try was lost, and a second one stands beside it', async () => {
  const { device } = await openImpressions()
  const add = async (text: string) => {
    await userEvent.type(screen.getByRole('textbox'), text)
    await press('GALLERY_ADD_IMPRESSION_KEY')
  }
  device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, afterStoring: true, times: 1 })
  await add('Clear')
  await screen.findByRole('alert')
  await add(' lungs')
  await screen.findByText('Clear lungs', { selector: 'p *' })
  await add('No fluid')
  await screen.findByText('No fluid', { selector: 'p *' })
  expect(screen.getAllByText(/Clear|fluid/, { selector: 'p *' })).toHaveLength(2)
})

it('shows a saved impression also when the list that was asked for before it comes late', async () => {
  const { device, page } = await openImpressions()
  await press('BACK_LINK_KEY')
  const lists = vi.spyOn(page.observationsService, 'getObsRelationship')
  let arrive = () => {}
  const until = new Promise<void>(done => {
    arrive = done
  })
  // The lists of both pictures, as they were when the viewer opened.
  device.server.faults.add({ request: 'GET *obsrelationships', until, times: 2, afterStoring: true })
  await press('X-rays')
  await press('GALLERY_IMPRESSIONS_KEY')
  await userEvent.type(screen.getByRole('textbox'), 'Clear lungs')
  await press('GALLERY_ADD_IMPRESSION_KEY')
  await screen.findByText('Clear lungs', { selector: 'p *' })
  await act(async () => {
    arrive()
    await Promise.all(lists.mock.results.map(({ value }) => value))
  })
  expect(screen.getByText('Clear lungs', { selector: 'p *' })).toBeTruthy()
})

it('a device says that it does not know the impressions', async () => {
  await openImpressions('chrome-app')
  expect(await screen.findByText('LOAD_NOT_ON_DEVICE_KEY')).toBeTruthy()
})

it.each([
  ['hangs', { until: new Promise(() => undefined) }],
  ['asks for a login', { status: 401 }],
])(
  'a device asks for the visit of a picture as soon as somebody writes, and soon saves if the server %s',
  async (_, fault) => {
    const { device, errors, page } = await openImpressions('chrome-app')
    const loginRequired = vi.fn()
    onTestFinished(page.pageEvents.on('event:auth-loginRequired', loginRequired))
    device.server.faults.add({ request: 'GET *', ...fault })
    device.server.journal.clear()
    const text = screen.getByRole<HTMLTextAreaElement>('textbox')
    await userEvent.type(text, 'Clear lungs')
    expect(device.server.journal.requests.map(({ path }) => path).join()).toMatch(/v1\/visit,.*v1\/obs\//)
    await press('GALLERY_ADD_IMPRESSION_KEY')
    await vi.waitFor(() => expect(text.value).toBe(''), 3000)
    expect([errors(), loginRequired.mock.calls]).toEqual([[], []])
  },
)
