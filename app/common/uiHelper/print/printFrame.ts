import { metaWith, silentPolicy } from '../../page/contentPolicy'
import type { Http, RequestOptions } from '../../page/http/http'
import { SLEEPING_SCRIPT } from '../../page/markup/allowedMarkup'
import { pause } from '../../util/calls/pause'
import { shareCall } from '../../util/calls/shareCall'
import { dataAddressOf } from '../../util/dataAddress'
import { platform } from '../../util/platform'

type Files = Pick<Http, 'get'>

/** A file that is not to be had is no error, and a network that hangs must not hold a card back for long. */
const WANTED: RequestOptions = { expected: [401, 403, 404], patience: 5000 }
/** A device's sheet can do without a picture sooner than without its layout's styles and scripts. */
const PICTURE_PATIENCE = 3000

/**
 * Fails when a device should wait no longer for a picture. The sheet has been drawn with it, and the browser asks for one
 * address at a time: on a slow network the question for its data is only heard when that of the drawing has its answer.
 */
async function pictureOverdue(address: string): Promise<never> {
  const drawn = new Promise(resolve => {
    Object.assign(new Image(), { onload: resolve, onerror: resolve, src: address })
  })
  if (await Promise.race([drawn, pause(PICTURE_PATIENCE)])) await pause(PICTURE_PATIENCE)
  throw new Error('A picture did not come in time')
}

async function pictureAt(http: Files, address: string): Promise<string | undefined> {
  const wanted = { ...WANTED, asFile: true }
  const { data } = await (platform === 'web'
    ? http.get<Blob>(address, wanted)
    : Promise.race([http.get<Blob>(address, { ...wanted, patience: 2 * PICTURE_PATIENCE }), pictureOverdue(address)]))
  return data.type.startsWith('image/') ? dataAddressOf(data) : undefined
}

/** A picture that cannot be had stays blank: the frame would ask for it again, and print only when that is over. */
async function bringPicture(dataOf: (address: string) => Promise<string | undefined>, picture: Element): Promise<void> {
  const address = picture.getAttribute('src') ?? ''
  picture.removeAttribute('src')
  const data = await dataOf(address)
  if (data) picture.setAttribute('src', data)
}

const isStyleOrScript = (address: string) => /\.(css|js)$/i.test(new URL(address, document.baseURI).pathname)

/** A style sheet or a script that cannot be had keeps its address: the frame may ask for it once more. */
async function bringText(http: Files, element: Element, address: 'href' | 'src'): Promise<void> {
  const named = element.getAttribute(address) ?? ''
  if (!isStyleOrScript(named)) return
  const { data } = await http.get<string>(named, { ...WANTED, asText: true })
  const own = element.ownerDocument.createElement(address === 'href' ? 'style' : 'script')
  own.textContent = data
  const media = element.getAttribute('media')
  if (media) own.setAttribute('media', media)
  element.replaceWith(own)
}

/**
 * The frame has neither this page's cookies nor the files that the app keeps for work without a network, so they go in
 * as data.
 */
async function withFiles(markup: string, http: Files): Promise<string> {
  const content = document.implementation.createHTMLDocument().body
  content.innerHTML = markup
  const all = (selector: string) => [...content.querySelectorAll(selector)]
  const dataOf = shareCall((address: string) => pictureAt(http, address))
  await Promise.allSettled([
    ...all('img[src]:not([src^="data:"])').map(picture => bringPicture(dataOf, picture)),
    ...all('link[rel~="stylesheet"][href]').map(link => bringText(http, link, 'href')),
    ...all('script[src]').map(script => bringText(http, script, 'src')),
  ])
  for (const script of all(`script[type="${SLEEPING_SCRIPT}"]`)) script.removeAttribute('type')
  // An end tag inside a script's text would end the script.
  for (const script of all('script')) script.textContent = script.textContent.replace(/<\/(?=script)/gi, '<\\/')
  return content.innerHTML
}

/**
 * Comes last in the frame, so it hears of the load after the layout's own scripts have drawn. It prints when it is told
 * to: the dialog may hold up all messages, and takes as long as the person likes.
 */
const PRINT = `addEventListener('load', () => parent.postMessage('loaded', '*'))
addEventListener('message', ({ source }) => {
  if (source === parent) try { print() } finally { parent.postMessage('printed', '*') }
})`

/** The policy of a document doesn't reach these. */
const NO_CALLS = 'delete window.RTCPeerConnection; delete window.webkitRTCPeerConnection'

/** Milliseconds that the frame may wait for what it asks for itself, such as the fonts of a style sheet. */
const LOAD_LIMIT = 15_000

const printed = (frame: HTMLIFrameElement) =>
  new Promise<void>((resolve, reject) => {
    const hear = ({ source, data }: MessageEvent) => {
      if (source !== frame.contentWindow || (data !== 'loaded' && data !== 'printed')) return
      clearTimeout(timer)
      if (data === 'loaded') return frame.contentWindow?.postMessage('print', '*')
      window.removeEventListener('message', hear)
      resolve()
    }
    const timer = setTimeout(() => {
      window.removeEventListener('message', hear)
      reject(new Error('What the print needs did not come in time'))
    }, LOAD_LIMIT)
    window.addEventListener('message', hear)
  })

/**
 * Prints markup as a document of its own: without this page's styles, and with scripts that reach nothing of this page.
 */
export async function printInFrame(markup: string, http: Files, server = ''): Promise<void> {
  const policy = silentPolicy(server)
  const head = `<meta charset="utf-8">${metaWith(policy).outerHTML}<script>${NO_CALLS}</script>`
  const srcdoc = `<!doctype html>${head}<body>${await withFiles(markup, http)}<script>${PRINT}</script></body>`
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-scripts allow-modals')
  // The document's own policy ends with it, and its scripts can lead the frame to another one: this keeps that from opening.
  frame.setAttribute('csp', policy)
  document.body.append(Object.assign(frame, { srcdoc, className: 'unseen', ariaHidden: 'true', tabIndex: -1 }))
  await printed(frame).finally(() => frame.remove())
}
