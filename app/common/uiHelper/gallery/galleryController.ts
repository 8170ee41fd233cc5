import type { ImageObservation } from '../../domain/obs/imageObservation'
import { list, model } from '../../page/model'
import type { DateValue } from '../../util/dates/dateUtil'
import { documentUrl } from '../display/storedFiles'
import { type FormQuestionServices, mayGiveUp } from '../leaving/formQuestions'
import { type ImpressionServices, Impressions } from './impressions'

export interface GalleryImage {
  readonly src: string
  readonly title?: string
  readonly desc?: string
  readonly date?: DateValue
  readonly uuid?: string
  readonly providerName?: string | null
}

export interface GalleryInputs {
  readonly patient?: { readonly uuid: string; readonly name?: string; readonly identifier?: string | null } | null
  /** Impressions are shown and can be added. */
  readonly accessImpression?: boolean
}

/** What is read of an image observation. */
export type ImageRecord = Pick<ImageObservation, 'concept' | 'imageObservation'> & { readonly provider?: unknown }

type GalleryServices = ImpressionServices & FormQuestionServices

const isSame = (one: GalleryImage, other: GalleryImage) => one.uuid === other.uuid && one.src === other.src

/** The pictures and papers that the items of one gallery have handed in, and the viewer that shows them. */
export class GalleryController {
  readonly images = list<GalleryImage>()
  /** Where the viewer opens. */
  imagePosition = 0
  isOpen = false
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

  /** Answers its position. A picture that is there already keeps its place. */
  addImageObservation(record: ImageRecord): number {
    const image = this.image(record)
    const known = this.images.findIndex(other => isSame(other, image))
    if (known < 0) return this.images.push(image) - 1
    this.images[known] = image
    return known
  }

  setIndex(index: number): void {
    this.imagePosition = index
  }

  open(): void {
    const { accessImpression, patient } = this.inputs
    this.imageIndex = this.imagePosition
    this.showImpression = false
    this.isOpen = true
    const uuids = accessImpression && patient ? this.images.flatMap(({ uuid }) => uuid ?? []) : []
    // What was typed before the viewer was closed is still there.
    this.impressions = new Map(
      uuids.map(uuid => [
        uuid,
        this.impressions.get(uuid) ?? new Impressions(this.services, patient?.uuid ?? '', uuid),
      ]),
    )
    for (const each of this.impressions.values()) void each.load.run()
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
    return this.images[this.imageIndex]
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

  getTotalLength(): number {
    return this.images.length
  }

  /** Counted from 1. */
  getCurrentIndex(): number {
    return this.imageIndex + 1
  }

  private hide(): void {
    this.isOpen = false
  }

  private move(step: number): void {
    const { length } = this.images
    if (length) this.imageIndex = (this.imageIndex + step + length) % length
  }
}
