import { classNames } from '../../../../../../common/ui/classNames'
import { isDeleted } from '../../../helpers/media/media'
import type { ValueControlProps } from '../../controlProps'
import { useForm } from '../../formContext'
import { texts } from '../../texts'
import { MediaControl } from './MediaControl'

/** The chooser offers films that their media type does not show as such. */
const typeOf = ({ type, name }: File) =>
  /^video\/|^audio\/3gpp$/.test(type) || /\.(mkv|flv|ogg)$/i.test(name) ? 'video' : 'not_supported'

/** A film. */
export function Video(props: ValueControlProps) {
  const { translate } = useForm()
  return (
    <MediaControl
      {...props}
      className="video-upload"
      inputClass="file-browse"
      accept=".mkv,.flv,.ogg,video/*,audio/3gpp"
      typeOf={typeOf}
      preview={(address, onMissing) => (
        // biome-ignore lint/a11y/useMediaCaption: films from a clinic have none.
        <video
          className={classNames('obs-video', isDeleted(props.value) && 'obs-disabled')}
          controls
          preload="metadata"
        >
          <source src={address} onError={onMissing} />
          {'Your browser does not support the video tag. '}
        </video>
      )}
      placeholderClass="video-placeholder"
      placeholder={translate(texts.chooseVideo)}
    />
  )
}
