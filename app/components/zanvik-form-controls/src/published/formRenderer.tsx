import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import type { Container, ContainerProperties, FormSettings } from '../components/Container'
import { Form } from '../components/Form'
import { plainCopy } from '../helpers/scripts/plainCopy'
import { HostContainer } from './HostContainer'
import { hostServices } from './host'

const mounted = new WeakMap<Element, { readonly container: HostContainer; readonly root: Root }>()

type RenderArguments = [
  formDetails: ContainerProperties['metadata'],
  observations: ContainerProperties['observations'],
  nodeId: string,
  collapse?: boolean,
  patient?: FormSettings['patient'],
  validateForm?: boolean,
  /** Texts are chosen by the host, which hands over the translations that fit. */
  locale?: string,
  formTranslations?: FormSettings['translations'],
]

/**
 * Shows a form in an element of the page. Where one is shown already it stays as it is filled in, and takes the new
 * settings.
 */
export function renderWithControls(...given: RenderArguments): Container {
  const [metadata, observations, nodeId, collapse, patient, validateForm, , translations] = given
  const element = document.getElementById(nodeId)
  if (!element) throw new Error(`The page has no element "${nodeId}" to show a form in`)
  // The page may change its definition in place and show it again.
  const settings = { metadata: plainCopy(metadata), collapse, patient, validateForm, translations }
  const shown = mounted.get(element)
  if (shown) {
    shown.container.setProperties(settings)
    return shown.container
  }
  const container = new HostContainer(hostServices(), { observations, ...settings })
  // The page may draw with a React of its own, which counts its identifiers from the same number.
  const root = createRoot(element, { identifierPrefix: 'form-' })
  mounted.set(element, { container, root })
  flushSync(() => root.render(<Form container={container} />))
  return container
}

/** Answers whether there was a form to take away. */
export function unMountForm(element?: Element | null): boolean {
  const shown = element && mounted.get(element)
  if (!shown) return false
  shown.root.unmount()
  return mounted.delete(element)
}
