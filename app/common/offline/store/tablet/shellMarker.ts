import type { Marker } from '../../../records/metadata'
import type { AndroidOfflineService } from './nativeObjects'
import { json, readAnswer as read } from './shellAnswers'

type Shell = Pick<AndroidOfflineService, 'getMarker' | 'insertMarker'>

/** The shell gives a marker's filters as a text in the text. */
type ShellMarker = Omit<Marker, 'filters'> & { readonly filters: string | null }

const withFilters = (marker: ShellMarker): Marker => ({ ...marker, filters: read(marker.filters) ?? null })

export function getMarker(shell: Shell, name: string): Marker | undefined {
  const marker = read<ShellMarker | undefined>(shell.getMarker(name))
  return marker && withFilters(marker)
}

export const insertMarker = (
  shell: Shell,
  name: string,
  eventUuid: string | null,
  filters: readonly string[] | null,
): Marker => withFilters(read(shell.insertMarker(name, eventUuid, json(filters))))

/** The shell has no place for notes of the app but a marker: its filters are a list of texts. */
export const getNotes = <T>(shell: Shell, name: string): readonly T[] =>
  getMarker(shell, name)?.filters?.map(text => JSON.parse(text)) ?? []

export const setNotes = (shell: Shell, name: string, notes: readonly unknown[]): void =>
  void insertMarker(shell, name, null, notes.map(json))
