import type { Extension } from '../extension'
import { anything, byName, type Kind, listOf, number, oneOf, record, text, yesNo } from './kinds'

/** The places in the app that extensions are added to, with what `extensionParams` may hold there. */
export type ExtensionPoints = Readonly<Record<string, Kind>>

/** Points of this name are the app's own; others may be asked for by the implementation's markup. */
const OWN = 'org.zanvik.'

/** Its actions are found whatever they are called. */
const OF_ANY_TYPE = 'org.zanvik.registration.patient.search.result.action'

const extension = record<Omit<Extension, 'isFaulty'>>({
  id: text,
  extensionPointId: text,
  type: text,
  order: number,
  requiredPrivilege: text,
  description: text,
  label: text,
  translationKey: text,
  url: text,
  icon: text,
  shortcutKey: text,
  target: text,
  offline: yesNo,
  exclusiveOnlineModule: yesNo,
  exclusiveOfflineModule: yesNo,
  default: yesNo,
  extensionParams: byName(anything),
})
const typeOfExtension = oneOf('link', 'config', 'forms')
export const extensionKeys = extension.keys

/** The last point may end with a name of the hospital's own, as in "org.zanvik.clinical.conceptSetGroup.". */
const paramsAt = (points: ExtensionPoints, id: string) =>
  points[id] ?? Object.entries(points).find(([point]) => point.endsWith('.') && id.startsWith(point))?.[1]

const extensionAt =
  (points: ExtensionPoints): Kind =>
  (value, report, path) => {
    extension(value, report, path)
    const { extensionPointId: id, extensionParams, type } = (value ?? {}) as Extension
    if (typeof type === 'string' && id !== OF_ANY_TYPE) typeOfExtension(type, report, [...path, 'type'])
    const params = typeof id === 'string' ? paramsAt(points, id) : undefined
    if (params && extensionParams) params(extensionParams, report, [...path, 'extensionParams'])
    if (!params && String(id ?? '').startsWith(OWN))
      report(`One of ${Object.keys(points).join(', ')}`, [...path, 'extensionPointId'])
  }

/** Beside the extensions there is a setting of the file itself. */
export const extensionFile = (points: ExtensionPoints): Kind => {
  const each = extensionAt(points)
  return byName((value, report, path) => {
    if (path.at(-1) !== 'shouldOverRideConfig') each(value, report, path)
  })
}

/** An app definition, with the configuration values that its page reads. */
export const appFile = (config: Kind) =>
  record<{ id: string; extensionPoints: unknown; config: unknown; shouldOverRideConfig: boolean }>({
    id: text,
    extensionPoints: listOf(byName(anything)),
    config,
    shouldOverRideConfig: yesNo,
  })
