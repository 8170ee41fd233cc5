import type { Extension } from '../extension'
import { anything, byName, isRecord, type Kind, listOf, nameOf, number, oneOf, record, text, yesNo } from './kinds'

/**
 * The places in the app that extensions are added to. By the type that is asked for there, what else an extension must
 * be; under `any` where extensions are found whatever their type is called.
 */
type ExtensionPoints = Readonly<Record<string, Readonly<Record<string, Kind>>>>

/** Points of this name are the app's own; others may be asked for by the implementation's markup. */
const OWN = 'org.zanvik.'

const extension = record<Omit<Extension, 'isFaulty'>>({
  id: text,
  extensionPointId: text,
  type: text,
  order: number,
  requiredPrivilege: nameOf('privilege'),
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
export const extensionKeys = extension.keys

/** For points without whose settings an extension is of no use. */
export const withParams = (kind: Kind): Kind => record({ extensionParams: kind }, ['extensionParams'])

/** The last point may end with a name of the hospital's own, as in "org.zanvik.clinical.conceptSetGroup.". */
const pointAt = (points: ExtensionPoints, id: string) =>
  Object.entries(points).find(([point]) =>
    point.endsWith('.') ? id.startsWith(point) && id !== point : id === point,
  )?.[1]
const nameOfPoint = (point: string) => (point.endsWith('.') ? `${point}observations` : point)

const extensionAt =
  (points: ExtensionPoints): Kind =>
  (value, reader, path) => {
    extension(value, reader, path)
    if (!isRecord(value)) return
    const { extensionPointId: id = '', type = '' } = value as Extension
    const place = [...path, 'extensionPointId']
    // An override may leave it to the file that it changes.
    if (!id) return reader.name('extension point', '', place)
    const kinds = pointAt(points, String(id))
    if (kinds) {
      if (!kinds.any) oneOf(...Object.keys(kinds))(type, reader, [...path, 'type'])
      const kind = kinds.any ?? (Object.hasOwn(kinds, type) ? kinds[type] : undefined)
      kind?.(value, reader, path)
    } else if (String(id).startsWith(OWN))
      reader.slip(`One of ${Object.keys(points).map(nameOfPoint).join(', ')}`, place)
  }

/** Beside the extensions there is a setting of the file itself. */
export const extensionFile = (points: ExtensionPoints): Kind => {
  const each = extensionAt(points)
  return byName((value, reader, path) => {
    if (path.at(-1) !== 'shouldOverRideConfig') each(value, reader, path)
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
