import type { ConfigFaults } from '../../page/configFaults'
import type { Script } from '../../page/scripts/script'
import { anything, meantBy } from './kinds'

/** Tells of a record in a script that nothing reads, such as "rule", where it is plain which one was meant. */
export function tellMisspelt(
  script: Pick<Script, 'names'>,
  holder: readonly string[],
  read: readonly string[],
  configFaults: Pick<ConfigFaults, 'tell'>,
  file: string,
): void {
  const known = Object.fromEntries(read.map(name => [name, anything]))
  const held = Object.fromEntries(script.names(holder).map(name => [name, true]))
  for (const name of Object.keys(held).filter(each => !read.includes(each))) {
    const reason = meantBy(name, known, held)
    if (reason) configFaults.tell(reason, file)
  }
}
