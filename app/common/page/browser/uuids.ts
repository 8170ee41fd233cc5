/*
 * Offers the shared UUID function as a service that can be replaced.
 */
import { generateUuid } from '../../util/uuid'

export interface Uuids {
  generateUuid(): string
}

export class RandomUuids implements Uuids {
  generateUuid = generateUuid
}
