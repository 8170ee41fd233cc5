import { type ComponentProps, useState } from 'react'

interface FallbackSrcProps extends Omit<ComponentProps<'img'>, 'src' | 'onError'> {
  src?: string | null
  fallbackSrc: string
}

/**
 * A picture that gives way to another when it has no address or cannot be loaded, as photos on the server can't without
 * a network.
 */
export function FallbackSrc({ src, fallbackSrc, alt = '', ...image }: FallbackSrcProps) {
  const [failed, setFailed] = useState<string | null>()
  const shown = src && src !== failed ? src : fallbackSrc
  // An element that gets another address shows the last person until the new photo has come, however long.
  return <img key={shown} {...image} alt={alt} src={shown} onError={() => setFailed(src)} />
}
