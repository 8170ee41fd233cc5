import { observer } from 'mobx-react-lite'
import { createContext, type ReactNode, useContext } from 'react'
import { createPortal } from 'react-dom'
import { widget } from '../../page/screen'
import { GalleryController, type GalleryInputs } from './galleryController'
import { ZkGalleryPane } from './ZkGalleryPane'
import './gallery.css'

const GalleryContext = createContext<GalleryController | null>(null)

export function useGallery(): GalleryController {
  const gallery = useContext(GalleryContext)
  if (!gallery) throw new Error('A gallery item must stand inside a gallery')
  return gallery
}

const ChildrenContext = createContext<ReactNode>(null)

const Gallery = widget(
  GalleryController,
  observer(function Gallery({ controller }: { controller: GalleryController }) {
    return (
      <GalleryContext value={controller}>
        {useContext(ChildrenContext)}
        {controller.isOpen && createPortal(<ZkGalleryPane gallery={controller} />, document.body)}
      </GalleryContext>
    )
  }),
)

/** Gathers the pictures of the items inside it, and shows them over the whole page when one is pressed. */
export const ZkGallery = ({ children, ...inputs }: GalleryInputs & { children: ReactNode }) => (
  <ChildrenContext value={children}>
    <Gallery {...inputs} />
  </ChildrenContext>
)
