import type { UIRouter } from '@uirouter/core'
import type { ConfigFaults } from '../../page/configFaults'
import { afterFirstScreen, SCREEN_FIRST } from '../../page/routing/afterFirstScreen'
import { targetOf } from '../../page/routing/targetOf'
import { diagnosticLog } from '../../util/diagnosticLog'
import { placeIn } from '../../util/settingPlaces'
import { DEAF, type Kind, type Named } from './kinds'

type Answer = boolean | undefined

/** Whether there is something of that name, by what it is. Nothing where that can't be said. */
export type Known = { readonly [What in Named]?: (name: string) => Answer | Promise<Answer> }

/** For a list that may not have come. */
export const among =
  (names: readonly (string | undefined)[] | undefined) =>
  (name: string): Answer =>
    names?.length ? names.includes(name) : undefined

interface NamedSetting {
  readonly what: Named
  readonly name: string
  readonly path: readonly string[]
}

function namesIn(content: unknown, kind: Kind): NamedSetting[] {
  const names: NamedSetting[] = []
  kind(content, { ...DEAF, name: (what, name, path) => names.push({ what, name, path }) }, [])
  return names
}

/** An extension that names no point is nowhere. What fills an address is known where the address stands. */
const EVERYWHERE: Known = { 'extension point': name => name !== '', 'value for': () => false }

/** The names in the page's configuration files: of those that stand for nothing the person is told. */
export class SettingNames {
  private readonly files = new Map<string, () => NamedSetting[]>()

  constructor(private readonly services: { readonly configFaults: ConfigFaults; readonly router: UIRouter }) {}

  /** @param read Gives the whole file, with the implementation's changes. */
  note(file: string, kind: Kind, read: () => unknown): void {
    this.files.set(file, () => namesIn(read(), kind))
  }

  async tellUnknown(others: Known = {}): Promise<void> {
    const known = { ...EVERYWHERE, 'screen at': (address: string) => this.isScreen(address), ...others }
    for (const [file, read] of this.files)
      for (const { what, name, path } of read())
        if ((await known[what]?.(name)) === false)
          this.services.configFaults.tell(`There is no ${what} "${name}"`, placeIn(file, path))
  }

  /** Only a page that has screens can say. */
  private isScreen(address: string): Answer {
    const { router } = this.services
    const hasScreens = router.stateRegistry.get().some(({ name }) => name)
    return hasScreens ? targetOf(router, address.slice(1)) !== undefined : undefined
  }

  /** For what has to be asked for. */
  tellUnknownLater(known: () => Promise<Known>): void {
    afterFirstScreen(this.services.router, '**', () => this.tellUnknownSoon(known))
  }

  /** While the screen that has just opened loads, the network and a tablet's store are left to it. */
  tellUnknownSoon(known: () => Promise<Known>): void {
    const check = async () => this.tellUnknown(await known())
    const begin = () =>
      check().catch(failure => diagnosticLog('The names in the settings could not be looked up', failure))
    setTimeout(begin, SCREEN_FIRST)
  }
}
