import { Icon } from '../../../../../../common/ui/Icon'
import type { ValueControlProps } from '../../controlProps'
import { useForm } from '../../formContext'
import { texts } from '../../texts'
import { MediaControl } from './MediaControl'

/** A picture or a PDF document. */
export function Image(props: ValueControlProps) {
  const { translate } = useForm()
  const { label } = props.metadata
  const isPdf = String(props.value).includes('.pdf')
  return (
    <MediaControl
      {...props}
      className="image-upload"
      accept="application/pdf, image/*"
      preview={(address, onMissing) =>
        isPdf ? (
          <Icon name="fa-file-pdf-o" />
        ) : (
          <img src={address} alt={label ? translate(label) : ''} onError={onMissing} />
        )
      }
      placeholderClass="placeholder"
      placeholder={
        <>
          <Icon name="fa-cloud-upload" />
          {translate(texts.choosePicture)}
        </>
      }
    />
  )
}
