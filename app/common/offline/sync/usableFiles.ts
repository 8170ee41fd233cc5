import type { MessagingService } from '../../page/messages/messages'
import { SCRIPT_NAMESPACES } from '../../page/scripts/hospitalScripts'
import type { Scripts } from '../../page/scripts/scripts'
import type { ConfigRow } from '../../records/metadata'
import { BrokenFile, recordIn } from '../../util/brokenFile'

export interface FileServices {
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly scripts: Pick<Scripts, 'load' | 'ready'>
}

const isScript = (name: string): name is keyof typeof SCRIPT_NAMESPACES => Object.hasOwn(SCRIPT_NAMESPACES, name)

/** Without them a page opens, and offers nothing. A hospital takes any other file back by publishing none. */
const NEEDED: Readonly<Record<string, readonly string[]>> = {
  home: ['extension.json'],
  registration: ['app.json', 'extension.json'],
  clinical: ['app.json', 'extension.json', 'dashboard.json', 'visit.json', 'medication.json'],
}

/** Of the files that a page needs, those that only the device has. A broken one is better gone. */
function missingFrom(module: string, files: ConfigRow['value'], stored: ConfigRow['value']): readonly string[] {
  const isUsable = (name: string) => {
    try {
      return Boolean(recordIn(stored[name], name))
    } catch {
      return false
    }
  }
  return (NEEDED[module] ?? []).filter(name => name in stored && !(name in files) && isUsable(name))
}

/** Fails for a file that no page could use. One without any content is what a full disk leaves of a copy. */
async function check({ scripts }: FileServices, name: string, content: unknown, file: string): Promise<void> {
  if (content === undefined || content === '') throw new BrokenFile('The file is missing or empty', file)
  if (name.endsWith('.json')) recordIn(content, file)
  if (!isScript(name)) return
  await scripts.ready()
  try {
    scripts.load(String(content), { namespaces: SCRIPT_NAMESPACES[name] })
  } catch (failure) {
    throw new BrokenFile(failure, file)
  }
}

/** A bundle as it can be stored: in the place of a broken file the one that the device has. The broken ones are named. */
export async function usableFiles(
  services: FileServices,
  module: string,
  files: ConfigRow['value'],
  stored: ConfigRow['value'],
): Promise<ConfigRow['value']> {
  const missing = missingFrom(module, files, stored).map(name => [name, undefined] as const)
  const usable = [...Object.entries(files), ...missing].map(async ([name, content]) => {
    try {
      if (content !== stored[name]) await check(services, name, content, `${module}/${name}`)
      return [name, content]
    } catch (failure) {
      if (!(failure instanceof BrokenFile)) throw failure
      services.messagingService.showMessage('error', String(failure))
      return [name, stored[name] ?? content]
    }
  })
  return Object.fromEntries(await Promise.all(usable))
}
