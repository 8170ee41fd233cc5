import { observer } from 'mobx-react-lite'
import { type ChangeEvent, type ReactNode, useState } from 'react'
import { HttpFailure } from '../../page/http/http'
import { stateAfter } from '../../page/load/load'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { classNames } from '../../ui/classNames'
import { useFieldGroup } from '../../ui/Field'
import { Icon } from '../../ui/Icon'
import { Notice } from '../../ui/Notice'
import { singlePress } from '../../ui/singlePress'
import { FileNotShown, StoredImage } from '../../uiHelper/display/StoredImage'
import { documentUrl, type FilePlace, thumbnailUrl } from '../../uiHelper/display/storedFiles'
import { isPdf } from '../../util/isPdf'
import { useFormView } from '../fields/formView'
import type { Observation } from '../tree/observation'
import type { ValueProps } from './valueProps'

type FileProps = ValueProps<Observation>

interface StoredFileProps extends FileProps {
  accept: string
  fileType?: string
  /** On the button that opens the chooser. */
  prompt: string
  children: (path: string, place: FilePlace) => ReactNode
}

/** A chooser lets its user pick any file all the same. */
const isAccepted = ({ name, type }: File, accept: string) =>
  accept
    .split(/, */)
    .some(kind => (kind.startsWith('.') ? name.toLowerCase().endsWith(kind) : type.startsWith(kind.replace('*', ''))))

/** Sends the chosen file, and answers the key of the sentence that says why it could not be. */
function useUpload({ node, accept, fileType, handleUpdate }: StoredFileProps) {
  const { form } = useFormView()
  const [failureText, setFailureText] = useState<string>()
  const upload = async ({ target: input }: ChangeEvent<HTMLInputElement>) => {
    const [file] = input.files ?? []
    // The same file can be chosen again.
    input.value = ''
    if (!file) return
    if (!isAccepted(file, accept)) return setFailureText('FORM_FILE_TYPE')
    setFailureText(undefined)
    try {
      await form.upload(node, file, fileType)
    } catch (failure) {
      setFailureText(stateAfter(failure) === 'needsServer' ? 'OBS_UPLOAD_NEEDS_SERVER_KEY' : 'OBS_UPLOAD_FAILED_KEY')
      if (failure instanceof HttpFailure) return
      throw failure
    }
    handleUpdate()
  }
  return [upload, failureText] as const
}

const StoredFile = observer(function StoredFile(props: StoredFileProps) {
  const { node, className, accept, prompt, children } = props
  const { constants } = useServices<{ constants: FilePlace }>()
  const translate = useTranslate()
  const [upload, failureText] = useUpload(props)
  const { value: path, voided, disabled, label } = node
  return (
    <div {...useFieldGroup()} className="concept-file">
      {typeof path === 'string' && path ? (
        <>
          <div className={classNames('concept-stored', voided && 'voided')}>{children(path, constants)}</div>
          <Button
            kind="quiet"
            className="concept-tool"
            icon={voided ? 'fa-undo' : 'fa-trash-o'}
            aria-label={translate(voided ? 'OBS_RESTORE_FILE_KEY' : 'OBS_DELETE_FILE_KEY', { label })}
            disabled={disabled}
            onClick={singlePress(() => node.toggleVoidingOfImage())}
          />
        </>
      ) : (
        <label className="button">
          <input
            id={`file-browse-${node.uniqueId}`}
            type="file"
            className={classNames('unseen', className)}
            accept={accept}
            capture="environment"
            disabled={disabled}
            onChange={upload}
          />
          <Icon name="fa-plus" />
          {prompt}
        </label>
      )}
      {failureText && (
        <Notice kind="bad" role="alert">
          {translate(failureText)}
        </Notice>
      )}
    </div>
  )
})

export function ImageValue(props: FileProps) {
  return (
    <StoredFile {...props} accept="application/pdf, image/*" prompt={useTranslate()('OBS_UPLOAD_PICTURE_KEY')}>
      {(path, place) =>
        isPdf(path) ? (
          <span className="concept-paper">
            <Icon name="fa-file-pdf-o" /> PDF
          </span>
        ) : (
          <StoredImage src={thumbnailUrl(place, path)} alt={props.node.label} width={100} retry />
        )
      }
    </StoredFile>
  )
}

function Player({ src }: { src: string }) {
  const translate = useTranslate()
  const [hasFailed, setFailed] = useState(false)
  if (hasFailed) return <FileNotShown onRetry={() => setFailed(false)} />
  return (
    // biome-ignore lint/a11y/useMediaCaption: what a clinician films has no captions
    <video controls preload="metadata" src={src} onError={() => setFailed(true)}>
      {translate('VIDEO_NOT_SUPPORTED_KEY')}
    </video>
  )
}

export const VideoValue = (props: FileProps) => (
  <StoredFile
    {...props}
    accept=".mkv,.flv,.ogg,video/*,audio/3gpp"
    fileType="video"
    prompt={useTranslate()('Upload Video')}
  >
    {(path, place) => <Player key={path} src={documentUrl(place, path)} />}
  </StoredFile>
)
