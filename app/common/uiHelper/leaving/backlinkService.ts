import { model } from '../../page/model'

/** A way back, shown in a screen's head. A record may describe several kinds of link and then gives one for each. */
export interface BackLink {
  /** Markup shown on a link that runs `action`. */
  readonly label?: string
  readonly action?: () => unknown
  readonly url?: string
  /** Address of a picture on a link to `url`. */
  readonly image?: string
  readonly state?: string
  /** Key of the text on a link to `state`, in place of an icon. */
  readonly text?: string
  readonly icon?: string
  readonly accessKey?: string
  readonly id?: string
  readonly title?: string
}

export class BacklinkService {
  private links: BackLink[] = []

  constructor() {
    model(this)
  }

  setUrls(links: readonly BackLink[]): void {
    this.links = [...links]
  }

  addUrl(link: BackLink): void {
    this.links.push(link)
  }

  getAllUrls(): BackLink[] {
    return this.links
  }

  reset(): void {
    this.links = []
  }
}
