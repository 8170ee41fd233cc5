import { type ChangeEvent, type ReactNode, useId, useState } from 'react'
import { classNames } from '../../../../../../common/ui/classNames'
import { useFieldLinks } from '../../../../../../common/ui/Field'
import { Icon } from '../../../../../../common/ui/Icon'
import { getFileType, isDeleted, markDeleted, withoutMark } from '../../../helpers/media/media'
import type { ValueControlProps } from '../../controlProps'
import { useForm } from '../../formContext'
import { texts } from '../../texts'
import { NotFetched } from '../NotFetched'
import { Spinner } from './Spinner'
import { useUpload } from './useUpload'

interface MediaControlProps extends ValueControlProps {
  className: string
  /** What the file chooser offers. */
  accept: string
  inputClass?: string
  /** What the server is told about a chosen file. */
  typeOf?: (file: File) => string
  /** Shows the stored file, and tells when it did not come. */
  preview: (address: string, onMissing: () => void) => ReactNode
  /** Opens the file chooser while there is no file. */
  placeholder: ReactNode
  placeholderClass: string
}

/**
 * One file, stored on the server as soon as it is chosen. Deleting it keeps it until the form is saved, so that it can
 * be restored.
 */
export function MediaControl(props: MediaControlProps) {
  const {
    value,
    enabled,
    hasErrors,
    onChange,
    className,
    accept,
    inputClass,
    typeOf = ({ type }) => getFileType(type),
    preview,
  } = props
  const { documentUrl, showNotification, translate } = useForm()
  const { loading, upload, cancel } = useUpload(onChange)
  const [missing, setMissing] = useState<string>()
  // A page may show the control without a field around it.
  const links = { id: useId(), ...useFieldLinks() }
  const path = typeof value === 'string' ? value : ''
  const choose = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const [file] = target.files ?? []
    // Else the same file could not be chosen again after a refusal.
    target.value = ''
    if (!file) return
    const type = typeOf(file)
    if (type !== 'not_supported') return void upload(file, type)
    onChange(undefined)
    showNotification(translate(texts.fileTypeNotSupported), 'error')
  }
  return (
    <div className={className}>
      <Spinner show={loading} onCancel={cancel} />
      <input
        {...links}
        type="file"
        accept={accept}
        className={classNames(inputClass, hasErrors && 'form-builder-error')}
        disabled={!enabled || path !== ''}
        onChange={choose}
      />
      <div className={classNames('file', !path && 'hidden')}>
        {path && path !== missing && preview(documentUrl(path), () => setMissing(path))}
        {path && path === missing && <NotFetched text={texts.fileNotFetched} onRetry={() => setMissing(undefined)} />}
        {path && (
          <button
            type="button"
            className="delete-button"
            aria-label={translate(texts.deleteFile)}
            disabled={isDeleted(path)}
            onClick={() => onChange(markDeleted(path))}
          >
            <Icon name="fa-remove" />
          </button>
        )}
        {isDeleted(path) && (
          <button type="button" className="restore-button" onClick={() => onChange(withoutMark(path))}>
            <Icon name="fa-undo" />
            {translate(texts.restoreFile)}
          </button>
        )}
      </div>
      <label htmlFor={links.id} className={classNames(props.placeholderClass, path && 'hidden')}>
        {props.placeholder}
      </label>
    </div>
  )
}
