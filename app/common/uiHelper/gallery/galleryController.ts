import type { ImageObservation } from '../../domain/obs/imageObservation'
import { list, model } from '../../page/model'
import type { DateValue } from '../../util/dates/dateUtil'
import { documentUrl } from '../display/storedFiles'
import { type FormQuestionServices, mayGiveUp } from '../leaving/formQuestions'
import { type ImpressionServices, Impressions } from './impressions'

export const DEFAULT_TAG = 'defaultTag'

export interface GalleryImage {
  readonly src: string
  readonly title?: string
  readonly desc?: string
  readonly date?: DateValue
  readonly uuid?: string
  readonly providerName?: string | null
}

interface GalleryAlbum {
  readonly tag: string
  readonly images: GalleryImage[]
}

export interface GalleryInputs {
  readonly patient?: { readonly uuid: string; readonly name?: string; readonly identifier?: string | null } | null
  /** Impressions are shown and can be added. */
  readonly accessImpression?: boolean
}

/** What is read of an image observation. */
export type ImageRecord = Pick<ImageObservation, 'concept' | 'imageObservation'> & { readonly provider?: unknown }

type GalleryServices = ImpressionServices & FormQuestionServices

export const isSame = (one: GalleryImage, other: GalleryImage) => one.uuid === other.uuid && one.src === other.src

/** The pictures and papers that the items of one gallery have handed in, and the viewer that shows them. */
export class GalleryController {
  readonly albums = list<GalleryAlbum>()
  /** Where the viewer opens. */
  imagePosition: { readonly tag?: string; readonly index: number } = { index: 0 }
  isOpen = false
  albumTag = DEFAULT_TAG
  imageIndex = 0
  showImpression = false
  private impressions: ReadonlyMap<string | undefined, Impressions> = new Map()

  constructor(
    private readonly services: GalleryServices,
    readonly inputs: GalleryInputs,
  ) {
    model(this, { services: false, inputs: false })
  }

  start() {
    return this.services.router.transitionService.onStart({}, () => this.hide()) as () => void
  }

  /** Also once the viewer is closed, if a save that was under way has failed. */
  get hasUnsaved(): boolean {
    return [...this.impressions.values()].some(({ hasUnsaved }) => hasUnsaved)
  }

  image({ concept, imageObservation: observation, provider }: ImageRecord): GalleryImage {
    return {
      src: documentUrl(this.services.constants, String(observation.value)),
      title: concept?.name,
      desc: observation.comment as string | undefined,
      date: observation.observationDateTime as DateValue,
      uuid: observation.uuid,
      providerName: (provider as { name?: string } | null | undefined)?.name ?? null,
    }
  }

  addImageObservation(record: ImageRecord, tag = DEFAULT_TAG): number {
    return this.addImage(this.image(record), tag)
  }

  /** Answers the position in the album. A picture that is there already keeps its place. */
  addImage(image: GalleryImage, tag: string, tagOrder = 0): number {
    if (!this.album(tag)) this.albums.splice(Math.min(tagOrder, this.albums.length), 0, { tag, images: list() })
    const images = this.album(tag)?.images ?? []
    const known = images.findIndex(other => isSame(other, image))
    if (known < 0) return images.push(image) - 1
    images[known] = image
    return known
  }

  /** The viewer stays at its picture. If that is the one that goes, it shows the next. */
  removeImage(image: GalleryImage, tag: string, index = this.indexOf(image, tag)): void {
    const { activeImage: shown } = this
    const position = this.getCurrentIndex() - 1
    this.album(tag)?.images.splice(index, index < 0 ? 0 : 1)
    this.show(this.places.find(({ image }) => image === shown) ?? this.places[position] ?? this.places.at(-1))
  }

  setIndex(tag: string, index: number): void {
    this.imagePosition = { tag, index }
  }

  open(): void {
    const { accessImpression, patient } = this.inputs
    this.albumTag = this.imagePosition.tag ?? DEFAULT_TAG
    this.imageIndex = this.imagePosition.index
    this.showImpression = false
    this.isOpen = true
    if (!this.activeImage) this.show(this.places[0])
    const uuids = accessImpression && patient ? this.places.flatMap(({ image }) => image.uuid ?? []) : []
    // What was typed before the viewer was closed is still there.
    this.impressions = new Map(
      uuids.map(uuid => [
        uuid,
        this.impressions.get(uuid) ?? new Impressions(this.services, patient?.uuid ?? '', uuid),
      ]),
    )
    for (const each of this.impressions.values()) void each.reload()
  }

  /** Behind a closed viewer nobody would see what is not saved, and the next tab would take it away. */
  close(): void {
    if (this.mayClose()) this.hide()
  }

  /** What is on its way stays until it has arrived. */
  mayClose(): boolean {
    const typed = [...this.impressions.values()].filter(({ hasUnsaved, isSaving }) => hasUnsaved && !isSaving)
    return mayGiveUp(this.services, { hasUnsaved: typed.length > 0 }, () => {
      for (const each of typed) each.text = ''
    })
  }

  get activeImage(): GalleryImage | undefined {
    return this.album(this.albumTag)?.images[this.imageIndex]
  }

  impressionsOf(image: GalleryImage): Impressions | undefined {
    return this.impressions.get(image.uuid)
  }

  showNext(): void {
    this.move(1)
  }

  showPrev(): void {
    this.move(-1)
  }

  toggleImpression(): void {
    this.showImpression = !this.showImpression
  }

  isActive(index: number | string, tag: string): boolean {
    return Number(index) === this.imageIndex && tag === this.albumTag
  }

  getTotalLength(): number {
    return this.places.length
  }

  /** Counted from 1, through all albums. */
  getCurrentIndex(): number {
    return this.places.findIndex(({ tag, index }) => this.isActive(index, tag)) + 1
  }

  private get places() {
    return this.albums.flatMap(({ tag, images }) => images.map((image, index) => ({ tag, index, image })))
  }

  private album(tag: string): GalleryAlbum | undefined {
    return this.albums.find(album => album.tag === tag)
  }

  private indexOf(image: GalleryImage, tag: string): number {
    return this.album(tag)?.images.indexOf(image) ?? -1
  }

  private show(place: { readonly tag: string; readonly index: number } | undefined): void {
    if (!place) return
    this.albumTag = place.tag
    this.imageIndex = place.index
  }

  private hide(): void {
    this.isOpen = false
  }

  private move(step: number): void {
    const { length } = this.places
    if (length) this.show(this.places.at((this.getCurrentIndex() - 1 + step) % length))
  }
}
