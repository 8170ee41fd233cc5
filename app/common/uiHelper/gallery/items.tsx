/** The ways to hand pictures to the gallery around. Each is a button that opens the viewer. */
import { type ComponentProps, useEffect, useMemo, useState } from 'react'
import { ImageObservation } from '../../domain/obs/imageObservation'
import type { ObservationRecord } from '../../records/encounter'
import type { DateValue } from '../../util/dates/dateUtil'
import { DEFAULT_TAG, type ImageRecord } from './galleryController'
import { useGallery } from './ZkGallery'

type Attributes = Omit<ComponentProps<'button'>, 'onClick'>

function Opener({ place, ...attributes }: Attributes & { place?: () => readonly [tag: string, index: number] }) {
  const gallery = useGallery()
  return (
    <button
      type="button"
      className="plain gallery-item"
      {...attributes}
      onClick={event => {
        if (place) {
          event.stopPropagation()
          gallery.setIndex(...place())
        }
        gallery.open()
      }}
    />
  )
}

function ZkImageObservationGalleryItem({ observation, ...rest }: Attributes & { observation: ImageRecord }) {
  const gallery = useGallery()
  useEffect(() => void gallery.addImageObservation(observation), [gallery, observation])
  return <Opener {...rest} place={() => [DEFAULT_TAG, gallery.addImageObservation(observation)]} />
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

interface LazyItemsProps extends Attributes {
  /** Its failure is for whoever made it to tell. */
  promise: Promise<readonly ImageRecord[]>
  /** The record to open at. */
  index?: ImageRecord
}

/** Does nothing until its pictures are known. */
export function ZkLazyImageObservationGalleryItems({ promise, index, ...rest }: LazyItemsProps) {
  const gallery = useGallery()
  const [resolved, setResolved] = useState<unknown>()
  const wanted = index?.imageObservation.uuid
  useEffect(() => {
    let isWanted = true
    const add = (records: readonly ImageRecord[]) => {
      if (!isWanted) return
      for (const record of records) {
        const position = gallery.addImageObservation(record)
        if (wanted && record.imageObservation.uuid === wanted) gallery.setIndex(DEFAULT_TAG, position)
      }
      setResolved(promise)
    }
    promise.then(add, () => isWanted && setResolved(undefined))
    return () => {
      isWanted = false
    }
  }, [gallery, promise, wanted])
  return <Opener {...rest} disabled={rest.disabled || resolved !== promise} />
}

interface VisitItemProps extends Attributes {
  image: {
    readonly encodedValue: string
    readonly concept?: { readonly name?: string }
    readonly obsDatetime?: DateValue
    readonly obsUuid?: string
    readonly provider?: { readonly name?: string } | null
  }
  visitUuid: string
  visitOrder?: number
}

/** A document of a visit, in that visit's album for as long as it is drawn. */
export function ZkGalleryItem({ image: document, visitUuid, visitOrder, ...rest }: VisitItemProps) {
  const gallery = useGallery()
  const { encodedValue: src, obsDatetime: date, obsUuid: uuid } = document
  const [title, providerName] = [document.concept?.name ?? '', document.provider?.name ?? '']
  const image = useMemo(() => ({ src, title, date, uuid, providerName }), [src, title, date, uuid, providerName])
  useEffect(() => {
    gallery.addImage(image, visitUuid, visitOrder)
    return () => gallery.removeImage(image, visitUuid)
  }, [gallery, image, visitUuid, visitOrder])
  return <Opener {...rest} place={() => [visitUuid, gallery.addImage(image, visitUuid, visitOrder)]} />
}
