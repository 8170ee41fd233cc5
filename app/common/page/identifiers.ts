/*
 * Puts `generateUuid` behind an interface that other sources can implement.
 */
import { generateUuid } from '../util/uuid'

export interface Identifiers {
  generateUuid(): string
}

export class RandomIdentifiers implements Identifiers {
  generateUuid = generateUuid
}
