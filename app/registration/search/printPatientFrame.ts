/** Prints a screen of this page from a hidden frame. Only the page in the frame can tell when its screen stands. */
import { pause } from '../../common/util/calls/pause'
import type { RegistrationServices } from '../registrationServices'

const FRAME = 'printPatientFrame'
const GIVE_UP_AFTER = 30_000
const LOOK_EVERY = 100

type Word = 'printing' | 'printed' | 'failed'

/** Answers whether the frame has printed. Once its dialog is open, it may take as long as the person likes. */
const outcomeOf = (frame: HTMLIFrameElement) =>
  new Promise<boolean>(resolve => {
    const end = (hasPrinted: boolean) => {
      window.removeEventListener('message', hear)
      resolve(hasPrinted)
    }
    const timer = setTimeout(end, GIVE_UP_AFTER, false)
    const hear = ({ source, data }: MessageEvent<Word>) => {
      if (source !== frame.contentWindow) return
      clearTimeout(timer)
      if (data !== 'printing') end(data === 'printed')
    }
    window.addEventListener('message', hear)
  })

export async function printScreen({ messagingService, spinner }: RegistrationServices, path: string): Promise<void> {
  const frame = document.createElement('iframe')
  const src = new URL(`#${path}`, window.location.href).href
  document.body.append(Object.assign(frame, { id: FRAME, name: FRAME, src, className: 'unseen', tabIndex: -1 }))
  const hasPrinted = await spinner.forAjaxPromise(outcomeOf(frame))
  frame.remove()
  if (!hasPrinted) messagingService.showMessage('error', 'PRINT_FAILED')
}

export const isPrintFrame = (): boolean => window.name === FRAME && window.parent !== window

/** In the frame: prints the first screen, once it stands and nothing of it is loading any more. */
export function printOwnScreen({ router, spinner }: Pick<RegistrationServices, 'router' | 'spinner'>): void {
  // On a busy device it is drawn, and begins to load, only some time after the router has opened it.
  const isReady = () => !spinner.isWaiting && document.querySelector('main') !== null
  const tell = (word: Word) => window.parent.postMessage(word, '*')
  const print = async () => {
    // What has loaded is drawn a moment later, and may load in turn: it must be quiet twice.
    for (let quietLooks = 0; quietLooks < 2; quietLooks = isReady() ? quietLooks + 1 : 0) await pause(LOOK_EVERY)
    tell('printing')
    window.print()
    tell('printed')
  }
  router.transitionService.onSuccess({}, () => void print(), { invokeLimit: 1 })
  router.transitionService.onError({}, () => tell('failed'))
}
