import { Busy } from '../../../../../../common/ui/Icon'
import { useForm } from '../../formContext'
import { texts } from '../../texts'

/** Veils the whole page while a file is on its way. */
export function Spinner({ show }: { show: boolean }) {
  const { translate } = useForm()
  return (
    show && (
      <div className="overlay" role="status">
        <Busy />
        {translate(texts.uploading)}
      </div>
    )
  )
}
