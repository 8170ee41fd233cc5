import { type ComponentProps, useState } from 'react'
import { NotShown } from '../../page/load/Loaded'
import { Busy } from '../../ui/Icon'

/** In the place of a stored file that did not come. Stored files are never kept on the device. */
export const FileNotShown = ({ onRetry }: { onRetry?: () => void }) => (
  <NotShown state="needsServer" needsServer="STORED_FILE_NOT_SHOWN_KEY" onRetry={onRetry} />
)

interface StoredImageProps extends ComponentProps<'img'> {
  src: string
  alt: string
  /** Offers "Try again". Not for a picture inside a button. */
  retry?: boolean
}

/** A picture from the server, or the sentence that says why it isn't there. */
export function StoredImage({ src, alt, retry, ...attributes }: StoredImageProps) {
  const [failed, setFailed] = useState<string>()
  const [arrived, setArrived] = useState<string>()
  if (failed === src) return <FileNotShown onRetry={retry ? () => setFailed(undefined) : undefined} />
  return (
    <>
      {retry && arrived !== src && <Busy />}
      {/* An element that gets another address shows the last picture until the new one has come, however long. */}
      <img
        key={src}
        {...attributes}
        src={src}
        alt={alt}
        onLoad={() => setArrived(src)}
        onError={() => setFailed(src)}
      />
    </>
  )
}
