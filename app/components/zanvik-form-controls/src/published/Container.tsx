/*
 * Draws a form around one HostContainer, which is made at the first drawing and then kept, so that
 * entries outlive new properties. Later settings reach it through an effect, whereas changed
 * observations are not taken in.
 */
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react'
import type { ContainerProperties } from '../components/Container'
import { Form } from '../components/Form'
import { HostContainer } from './HostContainer'
import { hostServices } from './host'

type ContainerProps = ContainerProperties & { readonly ref?: Ref<HostContainer> }

/** A whole form, for a host that draws it itself. Its `ref` answers `getValue()`. */
export function Container({ ref, ...given }: ContainerProps) {
  const [container] = useState(() => new HostContainer(hostServices(), given))
  useImperativeHandle(ref, () => container, [container])
  const { metadata, collapse, patient, translations, validateForm } = given
  const isFirst = useRef(true)
  useEffect(() => {
    // The first run is skipped because the constructor was given these settings already.
    if (!isFirst.current) container.setProperties({ metadata, collapse, patient, translations, validateForm })
    isFirst.current = false
  }, [container, metadata, collapse, patient, translations, validateForm])
  return <Form container={container} />
}
