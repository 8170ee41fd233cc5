import type { Concept } from '../../contracts'

/** Ends the path of a stored file that the person deleted, so that it can be restored. */
const DELETED = 'voided'

export const isDeleted = (value: unknown): boolean => typeof value === 'string' && value.indexOf(DELETED) > 0
export const markDeleted = (value: string): string => value + DELETED
export const withoutMark = (value: string): string => value.replaceAll(DELETED, '')

export const isComplexMediaConcept = (concept: Concept | undefined): boolean =>
  concept?.datatype === 'Complex' &&
  (concept.conceptHandler === 'ImageUrlHandler' || concept.conceptHandler === 'VideoUrlHandler')

/** What the server is told about a chosen file, from its media type. */
export const getFileType = (mediaType: string): string =>
  ['pdf', 'image', 'video'].find(type => mediaType.includes(type)) ?? 'not_supported'
