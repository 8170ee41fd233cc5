/*
 * Brings a device up to date in a fixed order: configuration, reference data, login location and
 * records. A bad result of the configuration is held back until the records have been fetched and
 * is thrown only then. The first download notes its outcome through synchronise; a later one
 * leaves that to the job around it.
 */
import type { SyncResult } from '../../../records/sync'
import type { Constants } from '../../../util/constants/constants'
import { noRoomLeft } from '../../store/core/storeFailure'
import type { OfflineSyncService } from '../pull/offlineSyncService'
import { type SynchronisationServices, synchronise } from '../syncOutcome'

interface Services extends SynchronisationServices {
  readonly constants: Pick<Constants, 'offlineErrorMessages'>
  readonly followLoginLocation: () => Promise<void>
  readonly offlineConfigInitialization: () => Promise<SyncResult>
  readonly offlineReferenceDataInitialization: (isAuthenticated: boolean) => Promise<void>
  readonly offlineSyncInitialization: (isInitial: boolean) => Promise<void>
}

/**
 * Brings configuration, reference data and records up to date. The first download of a device stands alone; later ones
 * are part of a job.
 */
export const offlinePull =
  (services: Services) =>
  async (isInitial = false): Promise<void> => {
    const pull = async () => {
      const configuration = await services.offlineConfigInitialization()
      // A failure thrown from here on ends the pull at once, and the result of the configuration
      // is then not reported.
      await services.offlineReferenceDataInitialization(true)
      if (!isInitial) await services.followLoginLocation()
      await services.offlineSyncInitialization(isInitial)
      // The records are worth having all the same.
      if (configuration === 'full') throw noRoomLeft()
      const { openmrsServerError } = services.constants.offlineErrorMessages
      // Any result but success that is left here becomes a failure with the same text as its
      // message and its data.
      if (configuration !== 'succeeded')
        throw Object.assign(new Error(openmrsServerError), { data: openmrsServerError })
      return 'succeeded' as const
    }
    await (isInitial ? synchronise(services, pull) : pull())
  }

export const offlineSyncInitialization =
  (services: { readonly offlineSyncService: Pick<OfflineSyncService, 'sync'> }) => (isInitial: boolean) =>
    services.offlineSyncService.sync(isInitial)
