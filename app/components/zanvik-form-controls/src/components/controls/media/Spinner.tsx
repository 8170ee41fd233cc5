import { useEffect, useRef } from 'react'
import { Busy } from '../../../../../../common/ui/Icon'
import { holdKeyboard } from '../../../../../../common/ui/keyboardHold'
import { useForm } from '../../formContext'
import { texts } from '../../texts'

interface SpinnerProps {
  show: boolean
  onCancel: () => void
}

function Veil({ onCancel }: Pick<SpinnerProps, 'onCancel'>) {
  const { translate } = useForm()
  const button = useRef<HTMLButtonElement>(null)
  // Else the keyboard would still work what lies below, and a save would go without the file.
  useEffect(() => {
    button.current?.focus()
    return holdKeyboard()
  }, [])
  return (
    <div className="overlay">
      <Busy />
      <p role="status">{translate(texts.uploading)}</p>
      <button ref={button} type="button" className="button" onClick={onCancel}>
        {translate(texts.cancel)}
      </button>
    </div>
  )
}

/** Veils the whole page while a file is on its way. */
export const Spinner = ({ show, onCancel }: SpinnerProps) => show && <Veil onCancel={onCancel} />
