import type { Marker } from '../../../records/metadata'
import type { AndroidOfflineService } from './nativeObjects'
import { json, readAnswer as read } from './shellAnswers'

type Shell = Pick<AndroidOfflineService, 'getMarker' | 'insertMarker'>

/** The shell gives a marker's filters as a text in the text. */
type ShellMarker = Omit<Marker, 'filters'> & { readonly filters: string | null }

export function getMarker(shell: Shell, name: string): Marker | undefined {
  const marker = read<ShellMarker | undefined>(shell.getMarker(name))
  return marker && { ...marker, filters: read(marker.filters) ?? null }
}

/** A shell may answer the marker in any form, or nothing. */
export function insertMarker(
  shell: Shell,
  markerName: string,
  lastReadEventUuid: string | null,
  filters: readonly string[] | null,
): Marker {
  const answer = read<Partial<Marker> | undefined>(shell.insertMarker(markerName, lastReadEventUuid, json(filters)))
  return { ...answer, markerName, lastReadEventUuid, filters }
}

/** The shell has no place for notes of the app but a marker: its filters are a list of texts. */
export const getNotes = <T>(shell: Shell, name: string): readonly T[] =>
  getMarker(shell, name)?.filters?.map(text => JSON.parse(text)) ?? []

export const setNotes = (shell: Shell, name: string, notes: readonly unknown[]): void =>
  void insertMarker(shell, name, null, notes.map(json))
