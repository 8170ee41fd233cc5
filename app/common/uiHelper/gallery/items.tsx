/** The ways to hand pictures to the gallery around. Each is a button that opens the viewer. */
import { type ComponentProps, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { ImageObservation } from '../../domain/obs/imageObservation'
import type { ObservationRecord } from '../../records/encounter'
import type { DateValue } from '../../util/dates/dateUtil'
import { DEFAULT_TAG, type GalleryImage, type ImageRecord, isSame } from './galleryController'
import { useGallery } from './ZkGallery'

type Attributes = Omit<ComponentProps<'button'>, 'onClick'>

/** Where the viewer opens, unless it stays where it was. */
type Place = () => readonly [tag: string, index: number]

function Opener({ place, ...attributes }: Attributes & { place?: Place }) {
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

/** Keeps pictures in an album for as long as they are drawn. One that is read anew keeps its place. */
function useImages(images: readonly GalleryImage[], tag = DEFAULT_TAG, tagOrder?: number): void {
  const gallery = useGallery()
  const held = useRef<readonly GalleryImage[]>([])
  // Before any picture that is drawn no more goes: a form that comes late may only have moved it.
  useLayoutEffect(() => {
    for (const image of images) gallery.addImage(image, tag, tagOrder)
    for (const image of held.current) if (!images.some(each => isSame(each, image))) gallery.removeImage(image, tag)
    held.current = images
  }, [gallery, images, tag, tagOrder])
  useEffect(
    () => () => {
      for (const image of held.current) gallery.removeImage(image, tag)
      held.current = []
    },
    [gallery, tag],
  )
}

export function ZkImageObservationGalleryItem({ observation, ...rest }: Attributes & { observation: ImageRecord }) {
  const gallery = useGallery()
  const image = useMemo(() => gallery.image(observation), [gallery, observation])
  useImages(useMemo(() => [image], [image]))
  return <Opener {...rest} place={() => [DEFAULT_TAG, gallery.addImage(image, DEFAULT_TAG)]} />
}

export function ZkObservationGalleryItem({ observation, ...rest }: Attributes & { observation: ObservationRecord }) {
  const record = useMemo(() => new ImageObservation(observation), [observation])
  return <ZkImageObservationGalleryItem {...rest} observation={record} />
}

interface ItemsProps extends Attributes {
  list: readonly ImageRecord[]
  place?: Place
}

export function ZkImageObservationGalleryItems({ list, ...rest }: ItemsProps) {
  const gallery = useGallery()
  useImages(useMemo(() => list.map(record => gallery.image(record)), [gallery, list]))
  return <Opener {...rest} />
}

interface LazyItemsProps extends Attributes {
  /** Its failure is for whoever made it to tell. */
  promise: Promise<readonly ImageRecord[]>
  /** The record to open at. */
  index?: ImageRecord
}

const NOTHING: readonly ImageRecord[] = []

/** Does nothing until its pictures are known. */
export function ZkLazyImageObservationGalleryItems({ promise, index, ...rest }: LazyItemsProps) {
  const gallery = useGallery()
  const [resolved, setResolved] = useState<{ readonly promise: unknown; readonly list: readonly ImageRecord[] }>()
  useEffect(() => {
    let isWanted = true
    promise.then(
      list => isWanted && setResolved({ promise, list }),
      () => isWanted && setResolved(undefined),
    )
    return () => {
      isWanted = false
    }
  }, [promise])
  const list = resolved?.promise === promise ? resolved.list : undefined
  const wanted = index?.imageObservation.uuid
  const opening = wanted ? list?.find(({ imageObservation }) => imageObservation.uuid === wanted) : undefined
  const place = opening && (() => [DEFAULT_TAG, gallery.addImageObservation(opening)] as const)
  return (
    <ZkImageObservationGalleryItems {...rest} list={list ?? NOTHING} place={place} disabled={rest.disabled || !list} />
  )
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

/** A document of a visit, in that visit's album. */
export function ZkGalleryItem({ image: document, visitUuid, visitOrder, ...rest }: VisitItemProps) {
  const gallery = useGallery()
  const { encodedValue: src, obsDatetime: date, obsUuid: uuid } = document
  const [title, providerName] = [document.concept?.name ?? '', document.provider?.name ?? '']
  const image = useMemo(() => ({ src, title, date, uuid, providerName }), [src, title, date, uuid, providerName])
  useImages(
    useMemo(() => [image], [image]),
    visitUuid,
    visitOrder,
  )
  return <Opener {...rest} place={() => [visitUuid, gallery.addImage(image, visitUuid, visitOrder)]} />
}
