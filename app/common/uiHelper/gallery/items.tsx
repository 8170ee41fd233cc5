/** The ways to hand pictures to the gallery around. Each is a button that opens the viewer. */
import { type ComponentProps, useEffect, useMemo } from 'react'
import { ImageObservation } from '../../domain/obs/imageObservation'
import type { ObservationRecord } from '../../records/encounter'
import type { ImageRecord } from './galleryController'
import { useGallery } from './ZkGallery'

type Attributes = Omit<ComponentProps<'button'>, 'onClick'>

function Opener({ place, ...attributes }: Attributes & { place?: () => number }) {
  const gallery = useGallery()
  return (
    <button
      type="button"
      className="plain gallery-item"
      {...attributes}
      onClick={event => {
        if (place) {
          event.stopPropagation()
          gallery.setIndex(place())
        }
        gallery.open()
      }}
    />
  )
}

function ZkImageObservationGalleryItem({ observation, ...rest }: Attributes & { observation: ImageRecord }) {
  const gallery = useGallery()
  useEffect(() => void gallery.addImageObservation(observation), [gallery, observation])
  return <Opener {...rest} place={() => gallery.addImageObservation(observation)} />
}

export function ZkObservationGalleryItem({ observation, ...rest }: Attributes & { observation: ObservationRecord }) {
  const record = useMemo(() => new ImageObservation(observation), [observation])
  return <ZkImageObservationGalleryItem {...rest} observation={record} />
}

export function ZkImageObservationGalleryItems({ list, ...rest }: Attributes & { list: readonly ImageRecord[] }) {
  const gallery = useGallery()
  useEffect(() => {
    for (const record of list) gallery.addImageObservation(record)
  }, [gallery, list])
  return <Opener {...rest} />
}
