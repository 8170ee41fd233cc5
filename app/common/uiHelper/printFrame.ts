import type { Http } from '../page/http'
import { SLEEPING_SCRIPT } from '../page/markup'

type Files = Pick<Http, 'get'>

const dataAddress = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })

async function bringPicture(http: Files, picture: Element): Promise<void> {
  const { data } = await http.get<Blob>(picture.getAttribute('src') ?? '', { asFile: true, withCredentials: true })
  picture.setAttribute('src', await dataAddress(data))
}

async function bringText(http: Files, element: Element, address: 'href' | 'src'): Promise<void> {
  const { data } = await http.get<string>(element.getAttribute(address) ?? '', { asText: true, withCredentials: true })
  const own = document.createElement(address === 'href' ? 'style' : 'script')
  own.textContent = data
  const media = element.getAttribute('media')
  if (media) own.setAttribute('media', media)
  element.replaceWith(own)
}

/** What the frame cannot ask for with this page's rights goes in as data. Whatever cannot be had keeps its address. */
async function bringFiles(content: HTMLElement, http: Files): Promise<void> {
  const all = (selector: string) => [...content.querySelectorAll(selector)]
  await Promise.allSettled([
    ...all('img[src]:not([src^="data:"])').map(picture => bringPicture(http, picture)),
    ...all('link[rel~="stylesheet"][href]').map(link => bringText(http, link, 'href')),
    ...all('script[src]').map(script => bringText(http, script, 'src')),
  ])
  for (const script of all(`script[type="${SLEEPING_SCRIPT}"]`)) script.removeAttribute('type')
}

/** An end tag inside a script's text would end the script. */
const scriptText = (text: string) => text.replace(/<\/(?=script)/gi, '<\\/')

const PRINT = "onload = () => { try { print() } finally { parent.postMessage('printed', '*') } }"

/** Prints markup as a document of its own: without this page's styles, and with scripts that reach nothing of this page. */
export async function printInFrame(markup: string, http: Files): Promise<void> {
  const content = document.implementation.createHTMLDocument().body
  content.innerHTML = markup
  await bringFiles(content, http)
  for (const script of content.querySelectorAll('script')) script.textContent = scriptText(script.textContent ?? '')
  const frame = document.createElement('iframe')
  frame.className = 'unseen'
  frame.setAttribute('sandbox', 'allow-scripts allow-modals')
  frame.srcdoc = `<!doctype html><meta charset="utf-8"><body>${content.innerHTML}<script>${PRINT}</script></body>`
  await new Promise<void>(resolve => {
    const hear = ({ source }: MessageEvent) => {
      if (source !== frame.contentWindow) return
      window.removeEventListener('message', hear)
      resolve()
    }
    window.addEventListener('message', hear)
    document.body.append(frame)
  })
  frame.remove()
}
