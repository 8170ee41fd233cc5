import { model } from '../page/model'
import type { Translation } from '../page/translation'

interface Inputs {
  /** Takes the picture, as the data address of a JPEG. The dialog stays open if it fails. */
  readonly onPhoto: (image: string) => unknown
}

/** Width and height of a photo in pixels, whatever the screen's are. */
export const SIZE = 180

/** The largest square in the middle of a frame. */
export function centreOf(width: number, height: number) {
  const side = Math.min(width, height)
  return [Math.floor((width - side) / 2), Math.floor((height - side) / 2), side, side] as const
}

function turnOff(stream: MediaStream | null): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/** Takes a photo with the device's camera, which is on only while the dialog is open. */
export class CapturePhotoController {
  /** The dialog is open while there is one. */
  stream: MediaStream | null = null
  snapshot: string | null = null
  private isAsking = false
  private isShown = false

  constructor(
    private readonly services: { readonly $zanvikTranslate: Translation },
    private readonly inputs: Inputs,
  ) {
    model(this, { services: false, inputs: false, isAsking: false, isShown: false })
  }

  start() {
    this.isShown = true
    return () => {
      this.isShown = false
      this.close()
    }
  }

  async launchPhotoCapturePopup(): Promise<void> {
    if (this.isAsking || this.stream) return this.tell('PHOTO_ALLOW_CAMERA_KEY')
    if (!navigator.mediaDevices?.getUserMedia) return this.tell('PHOTO_NOT_SUPPORTED_KEY')
    this.isAsking = true
    try {
      // Unless asked for the one at its back, a tablet shows whoever holds it.
      const video = { facingMode: 'environment' }
      const stream = await navigator.mediaDevices.getUserMedia({ video, audio: false })
      if (this.isShown) this.show(stream)
      else turnOff(stream)
    } catch {
      if (this.isShown) this.tell('PHOTO_NO_CAMERA_KEY')
    } finally {
      this.isAsking = false
    }
  }

  /** A camera that has shown nothing yet would give a black picture. */
  clickImage(video: HTMLVideoElement | null): void {
    if (!video?.videoWidth) return
    const canvas = Object.assign(document.createElement('canvas'), { width: SIZE, height: SIZE })
    canvas.getContext('2d')?.drawImage(video, ...centreOf(video.videoWidth, video.videoHeight), 0, 0, SIZE, SIZE)
    this.snapshot = canvas.toDataURL('image/jpeg')
  }

  async confirmImage(): Promise<void> {
    if (!this.snapshot) return
    try {
      await this.inputs.onPhoto(this.snapshot)
      this.close()
    } catch {
      this.tell('PHOTO_NOT_SAVED_KEY')
    }
  }

  close(): void {
    turnOff(this.stream)
    this.stream = null
  }

  private show(stream: MediaStream): void {
    this.stream = stream
    // Unplugged, or taken by another program, it would give black pictures.
    for (const track of stream.getTracks())
      track.onended = () => {
        this.close()
        this.tell('PHOTO_NO_CAMERA_KEY')
      }
  }

  private tell(key: string): void {
    window.alert(this.services.$zanvikTranslate.translate(key))
  }
}
