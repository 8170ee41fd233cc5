import { Http } from '../../app/common/page/http'
import { Scripts } from '../../app/common/page/scripts'
import type { FormObservation, FormServices } from '../../app/components/zanvik-form-controls/src'

const constants = { hostURL: '' }
const scripts = new Scripts()

/** What a page of the app hands to its forms. */
export const services: FormServices = { constants, scripts, http: new Http({ constants }) }
export const ready = () => scripts.ready()

/** What a server gives back after a save: voided observations are gone, new ones have identifiers. */
export const asSaved = (observations: readonly FormObservation[]): FormObservation[] =>
  observations
    .filter(({ voided }) => !voided)
    .map(observation => ({
      ...observation,
      uuid: observation.uuid ?? crypto.randomUUID(),
      ...(observation.groupMembers && { groupMembers: asSaved(observation.groupMembers) }),
    }))
