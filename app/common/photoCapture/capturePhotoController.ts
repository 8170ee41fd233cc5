import { model } from '../page/model'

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
    _services: object,
    private readonly inputs: Inputs,
  ) {
    model(this, { inputs: false, isAsking: false, isShown: false })
  }

  start() {
    this.isShown = true
    return () => {
      this.isShown = false
      this.close()
    }
  }

  async launchPhotoCapturePopup(): Promise<void> {
    if (this.isAsking || this.stream)
      return window.alert('Please allow access to web camera and wait for photo capture dialog to be launched')
    if (!navigator.mediaDevices?.getUserMedia)
      return window.alert('Photo capture is not supported in your browser. Please use chrome')
    this.isAsking = true
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ video: true, audio: false })
      if (this.isShown) this.stream = stream
      else turnOff(stream)
    } catch {
      if (this.isShown) window.alert('Could not get access to web camera. Please allow access to web camera')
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
      window.alert('Failed to save image. Please try again later')
    }
  }

  close(): void {
    turnOff(this.stream)
    this.stream = null
  }
}
