import { Icon } from '../../../../../common/ui/Icon'
import type { ValueControlProps } from '../../contracts'
import { useForm } from '../formContext'
import { MediaControl } from './MediaControl'
import { texts } from './texts'

const isPdf = (address: string) => address.includes('.pdf')

/** A picture or a PDF document. */
export function Image(props: ValueControlProps) {
  const { translate } = useForm()
  const { label } = props.metadata
  return (
    <MediaControl
      {...props}
      className="image-upload"
      accept="application/pdf, image/*"
      preview={address => (isPdf(address) ? <Icon name="fa-file-pdf-o" /> : <img src={address} alt={label ? translate(label) : ''} />)}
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
