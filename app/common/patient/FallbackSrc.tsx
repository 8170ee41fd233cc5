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
  return <img {...image} alt={alt} src={src && src !== failed ? src : fallbackSrc} onError={() => setFailed(src)} />
}
