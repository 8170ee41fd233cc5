import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import type { ObservationRecord } from '../../records/encounter'
import { Icon } from '../../ui/Icon'
import { StoredImage } from '../../uiHelper/display/StoredImage'
import { documentUrl, thumbnailUrl } from '../../uiHelper/display/storedFiles'
import { ZkObservationGalleryItem } from '../../uiHelper/gallery/items'
import { isPdf } from '../../util/isPdf'
import type { Uses } from '../frame/services'

interface MediaProps {
  observation: ObservationRecord
}

const useAddress = ({ value }: ObservationRecord) =>
  documentUrl(useServices<Uses<'constants'>>().constants, String(value))

export function Thumbnail({ observation: { value, concept } }: MediaProps) {
  const { constants } = useServices<Uses<'constants'>>()
  return <StoredImage src={thumbnailUrl(constants, String(value))} alt={concept.name ?? ''} width={40} height={40} />
}

export function Picture({ observation }: MediaProps) {
  const translate = useTranslate()
  const address = useAddress(observation)
  return (
    <span>
      {isPdf(String(observation.value)) ? (
        <a href={address} target="_blank" rel="noopener">
          <Icon name="fa-file-pdf-o" /> {translate('OPEN_DOCUMENT_KEY')}
        </a>
      ) : (
        <ZkObservationGalleryItem observation={observation}>
          <Thumbnail observation={observation} />
        </ZkObservationGalleryItem>
      )}
    </span>
  )
}

export function Video({ observation }: MediaProps) {
  const translate = useTranslate()
  const address = useAddress(observation)
  return (
    // A player stays with the first recording that it was given.
    // biome-ignore lint/a11y/useMediaCaption: a clinician's recording comes without captions.
    <video key={address} controls preload="metadata">
      <source src={address} type="video/mp4" />
      {translate('VIDEO_NOT_SUPPORTED_KEY')}
    </video>
  )
}

export const VideoDownload = ({ observation }: MediaProps) => (
  <a
    href={useAddress(observation)}
    download
    target="_blank"
    rel="noopener"
    className="clip"
    aria-label={useTranslate()('DOWNLOAD_VIDEO_KEY')}
  >
    <Icon name="fa-download" />
  </a>
)
