import { observer } from 'mobx-react-lite'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isReached } from '../../appFramework/network/offlineStatusService'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { showDialog } from '../../ui/Dialog'
import { Icon } from '../../ui/Icon'
import { Bar, IconButton } from '../../ui/page'
import { closingPress, singlePress } from '../../ui/singlePress'
import { DateUtil } from '../../util/dates/dateUtil'
import { isPdf } from '../../util/isPdf'
import { isolated } from '../../util/text/text'
import { FileNotShown, StoredImage } from '../display/StoredImage'
import { useFormQuestions } from '../leaving/formQuestions'
import type { GalleryController, GalleryImage } from './galleryController'
import { ImpressionsPanel } from './ImpressionsPanel'

interface Props {
  gallery: GalleryController
}

/** A frame doesn't tell when its file has not come, so the server is asked apart. */
function Paper({ src, title }: GalleryImage) {
  const translate = useTranslate()
  const [isMissing, setMissing] = useState(false)
  useEffect(() => {
    if (!isMissing) void isReached(src).then(reached => setMissing(!reached))
  }, [src, isMissing])
  if (isMissing) return <FileNotShown onRetry={() => setMissing(false)} />
  return (
    <div className="gallery-paper">
      <a href={src} target="_blank" rel="noreferrer">
        {translate('GALLERY_OPEN_DOCUMENT_KEY')}
      </a>
      <iframe src={src} title={title} />
    </div>
  )
}

const Slide = observer(function Slide({ gallery, image }: Props & { image: GalleryImage }) {
  const translate = useTranslate()
  const { src, title = '', providerName, date, desc } = image
  return (
    <figure>
      <Button
        icon="fa-chevron-left"
        aria-label={translate('GALLERY_PREVIOUS_KEY')}
        onClick={() => gallery.showPrev()}
      />
      <div className="gallery-stage">
        {isPdf(src) ? <Paper key={src} {...image} /> : <StoredImage src={src} alt={title} retry />}
      </div>
      <Button icon="fa-chevron-right" aria-label={translate('GALLERY_NEXT_KEY')} onClick={() => gallery.showNext()} />
      <figcaption aria-live="polite">
        <p className="line">
          {gallery.impressionsOf(image)?.hasObsRelationship && (
            <span role="img" title={translate('GALLERY_HAS_IMPRESSION_KEY')}>
              <Icon name="fa-comment" />
            </span>
          )}
          {providerName && <strong>{providerName}</strong>}
          <span>{DateUtil.formatDateWithTime(date)}</span>
          <span className="num">
            {`(${gallery.getCurrentIndex()} ${translate('GALLERY_OF_KEY')} ${gallery.getTotalLength()})`}
          </span>
        </p>
        {desc && <p>{translate('GALLERY_COMMENTS_KEY', { comments: desc })}</p>}
      </figcaption>
    </figure>
  )
})

/** Stands over the page, and turns by the arrow keys unless they move through a text. */
function useWholePage(gallery: GalleryController) {
  const dialog = useRef<HTMLDialogElement>(null)
  useLayoutEffect(() => {
    const element = dialog.current
    const turn = ({ key, target }: KeyboardEvent) => {
      if (target instanceof HTMLTextAreaElement) return
      if (key === 'ArrowRight') gallery.showNext()
      if (key === 'ArrowLeft') gallery.showPrev()
    }
    showDialog(element)
    document.body.classList.add('gallery-open')
    document.addEventListener('keydown', turn)
    return () => {
      document.removeEventListener('keydown', turn)
      document.body.classList.remove('gallery-open')
      element?.close()
    }
  }, [gallery])
  return dialog
}

/** The viewer: one picture or paper at a time. */
export const ZkGalleryPane = observer(function ZkGalleryPane({ gallery }: Props) {
  const translate = useTranslate()
  useFormQuestions(gallery)
  const { activeImage: image, showImpression, inputs } = gallery
  const { name, identifier } = inputs.patient ?? {}
  const title = [name && isolated(name), identifier && `(${identifier})`].filter(Boolean).join(' ')
  const impressions = image && gallery.impressionsOf(image)
  const back = (
    <IconButton icon="fa-arrow-left" label={translate('BACK_LINK_KEY')} onClick={closingPress(() => gallery.close())} />
  )
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: presses in the viewer are only kept from what lies around its item
    <dialog
      ref={useWholePage(gallery)}
      id="gallery-pane"
      aria-label={title}
      onClick={event => event.stopPropagation()}
      onCancel={event => {
        event.preventDefault()
        gallery.close()
      }}
      onClose={event => showDialog(event.currentTarget)}
    >
      <Bar title={title} start={back}>
        {impressions && (
          <Button
            icon="fa-comment-o"
            aria-expanded={showImpression}
            onClick={singlePress(() => gallery.toggleImpression())}
          >
            {translate('GALLERY_IMPRESSIONS_KEY')}
          </Button>
        )}
      </Bar>
      <div className="gallery-body">
        {image ? (
          <Slide gallery={gallery} image={image} />
        ) : (
          <p className="gallery-stage">{translate('GALLERY_EMPTY_KEY')}</p>
        )}
        {showImpression && impressions && <ImpressionsPanel title={image.title} impressions={impressions} />}
      </div>
    </dialog>
  )
})
