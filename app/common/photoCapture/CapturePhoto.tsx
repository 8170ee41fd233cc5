import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { widget } from '../page/screen'
import { useTranslate } from '../page/translation'
import { Button } from '../ui/Button'
import { Dialog } from '../ui/Dialog'
import './capturePhoto.css'
import { CapturePhotoController, SIZE } from './capturePhotoController'

interface Parts {
  controller: CapturePhotoController
}

const PhotoDialog = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const video = useRef<HTMLVideoElement>(null)
  const shutter = useRef<HTMLButtonElement>(null)
  const confirm = useRef<HTMLButtonElement>(null)
  const { stream, snapshot } = controller
  useEffect(() => {
    if (video.current) video.current.srcObject = stream
    shutter.current?.focus()
  }, [stream])
  const click = () => {
    flushSync(() => controller.clickImage(video.current))
    confirm.current?.focus()
  }
  const actions = (
    <>
      <Button ref={shutter} icon="fa-camera" onClick={click}>
        {translate('PHOTO_TAKE_KEY')}
      </Button>
      <Button ref={confirm} kind="main" disabled={!snapshot} onClick={() => controller.confirmImage()}>
        {translate('PHOTO_CONFIRM_KEY')}
      </Button>
    </>
  )
  return (
    <Dialog
      title={translate('PHOTO_TITLE_KEY')}
      className="capture-photo"
      closeLabel={translate('DIALOG_CLOSE_KEY')}
      onClose={() => controller.close()}
      actions={actions}
    >
      <div className="line">
        <video ref={video} width={225} height={SIZE} autoPlay muted playsInline />
        {snapshot ? <img src={snapshot} width={SIZE} height={SIZE} alt="" /> : <span />}
      </div>
    </Dialog>
  )
})

/** A button that opens the camera. */
export const CapturePhoto = widget(
  CapturePhotoController,
  observer(({ controller }: Parts) => (
    <>
      <Button
        icon="fa-camera"
        accessKey="c"
        aria-label={useTranslate()('TAKE_PHOTO_KEY')}
        onClick={() => controller.launchPhotoCapturePopup()}
      />
      {controller.stream && <PhotoDialog controller={controller} />}
    </>
  )),
)
