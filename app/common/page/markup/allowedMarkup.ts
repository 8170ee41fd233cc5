import { hasAllowedScheme, mayOpen } from '../routing/links'

/** The type that keeps a print layout's scripts from running in the page. The print frame wakes them. */
export const SLEEPING_SCRIPT = 'text/x-print-script'

const names = (text: string) => new Set(text.split(/\s+/))

/** Text, tables, pictures and plain drawings. Nothing here runs code, sends a form or changes another element. */
const ELEMENTS = names(`a abbr address article aside b bdi bdo big blockquote br button canvas caption center cite code
  col colgroup dd del details dfn div dl dt em fieldset figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img
  input ins kbd label legend li link main mark meter nav ol optgroup option p pre progress q s samp section select small
  span strike strong style sub summary sup table tbody td textarea tfoot th thead time tr tt u ul var wbr
  svg circle clippath defs ellipse g line lineargradient path polygon polyline radialgradient rect stop text tspan`)

/** What they hold is not for reading. Of any other element that is not allowed the content is drawn. */
const WITHOUT_CONTENT = names('applet embed iframe noembed noframes noscript object script template title')

const ATTRIBUTES = names(`align alt bgcolor border cellpadding cellspacing checked class color colspan cols datetime dir
  disabled face for headers height hidden id label lang max media min nowrap open placeholder readonly reversed role rows
  rowspan scope selected size span start style target title type valign value width
  clip-path cx cy d dominant-baseline dx dy fill fill-opacity fill-rule font-family font-size font-weight offset opacity
  points preserveaspectratio r rx ry stop-color stroke stroke-dasharray stroke-linecap stroke-linejoin stroke-opacity
  stroke-width text-anchor transform viewbox x x1 x2 y y1 y2`)

/** The last are the settings of a barcode, which a layout's script reads. */
const FAMILIES = /^(aria|data|jsbarcode)-[\w-]+$/

type Attributes = Readonly<Record<string, string>>

/** Attributes that only one element has, and only with some values. */
const CHECKED: Readonly<Record<string, (value: string) => boolean>> = {
  'a href': mayOpen,
  'img src': address => hasAllowedScheme(address) || /^(data:image\/|blob:)/.test(address),
  'link href': hasAllowedScheme,
  'link rel': () => true,
  'script src': hasAllowedScheme,
}

export const isAllowed = (element: string, { rel }: Attributes): boolean =>
  ELEMENTS.has(element) && (element !== 'link' || rel?.toLowerCase() === 'stylesheet')

export const hasContent = (element: string): boolean => !WITHOUT_CONTENT.has(element)

export function allowedAttributes(element: string, attributes: Attributes): Record<string, string> {
  const allowed = Object.entries(attributes).filter(([given, value]) => {
    const name = given.toLowerCase()
    return ATTRIBUTES.has(name) || FAMILIES.test(name) || CHECKED[`${element} ${name}`]?.(value)
  })
  // What a link opens elsewhere gets no hold on the window that it comes from.
  const opensWindow = element === 'a' && allowed.some(([given]) => given.toLowerCase() === 'target')
  return { ...Object.fromEntries(allowed), ...(opensWindow && { rel: 'noopener' }) }
}
