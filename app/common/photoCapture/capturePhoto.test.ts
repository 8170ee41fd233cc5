import { expect, it, vi } from 'vitest'
import { CapturePhotoController, centreOf } from './capturePhotoController'

function aCamera(onPhoto = vi.fn()) {
  const track = { stop: vi.fn(), onended: () => {} }
  const getUserMedia = vi.fn(async () => ({ getTracks: () => [track] }))
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  const controller = new CapturePhotoController({ $zanvikTranslate: { translate: key => key } }, { onPhoto })
  return {
    controller,
    leave: controller.start(),
    track,
    getUserMedia,
    alert: vi.spyOn(window, 'alert').mockReturnValue(),
  }
}

it('asks once at a time, and again after a refusal', async () => {
  const { controller, getUserMedia, alert } = aCamera()
  getUserMedia.mockRejectedValueOnce(new Error('Denied'))
  await Promise.all([controller.launchPhotoCapturePopup(), controller.launchPhotoCapturePopup()])
  expect(alert.mock.calls.flat()).toEqual(['PHOTO_ALLOW_CAMERA_KEY', 'PHOTO_NO_CAMERA_KEY'])
  await controller.launchPhotoCapturePopup()
  expect(controller.stream).not.toBeNull()
})

it('turns off a camera that is granted after the screen was left', async () => {
  const { controller, leave, track } = aCamera()
  const asking = controller.launchPhotoCapturePopup()
  leave()
  await asking
  expect([controller.stream, track.stop.mock.calls.length]).toEqual([null, 1])
})

it('closes and says so when the camera is taken away', async () => {
  const { controller, track, alert } = aCamera()
  await controller.launchPhotoCapturePopup()
  track.onended()
  expect([controller.stream, alert.mock.calls.flat()]).toEqual([null, ['PHOTO_NO_CAMERA_KEY']])
})

it('stays open when the photo is not taken over, and closes with the camera when it is', async () => {
  const { controller, track, alert } = aCamera(vi.fn().mockRejectedValueOnce(new Error('Full')))
  await controller.launchPhotoCapturePopup()
  controller.snapshot = 'data:image/jpeg;base64,AAAA'
  await controller.confirmImage()
  expect([alert.mock.calls.length, track.stop.mock.calls.length]).toEqual([1, 0])
  await controller.confirmImage()
  expect([controller.stream, track.stop.mock.calls.length]).toEqual([null, 1])
})

it('cuts the middle out of a wide frame and of a tall one', () => {
  expect([centreOf(640, 480), centreOf(480, 640)]).toEqual([
    [80, 0, 480, 480],
    [0, 80, 480, 480],
  ])
})
