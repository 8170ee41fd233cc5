/*
 * Describes the services that bring device and server together twice over: as the types that a
 * page's code works with, and as the registrations from which an awilix container supplies them.
 * The two are matched by key, so a service that is added, renamed or dropped needs the same change
 * in both. The queue's services are included in either one.
 */
import { asFunction } from 'awilix'
import type { Registrations } from '../../page/createPage'
import type { SyncResult } from '../../records/sync'
import { type QueueServices, queueServices } from '../queue/queueServices'
import { EventLogService } from './eventLogService'
import { AppUpdateService } from './job/appUpdateService'
import { offlinePull, offlineSyncInitialization } from './job/offlinePull'
import { scheduledJob } from './job/scheduledJob'
import { scheduledSync } from './job/scheduledSync'
import { SchedulerService } from './job/schedulerService'
import { SyncWatch } from './job/syncWatch'
import { LoggingService } from './loggingService'
import { offlineConfigInitialization } from './offlineConfigInitialization'
import { followLoginLocation, offlineLocationInitialization } from './offlineLocationInitialization'
import { offlineReferenceDataInitialization } from './offlineReferenceDataInitialization'
import { InitSyncInfo } from './pull/initSyncInfo'
import { OfflineSyncService } from './pull/offlineSyncService'
import { offlinePush } from './push/offlinePush'

/** What brings the records of device and server together. */
export interface SyncServices extends QueueServices {
  readonly appUpdateService: AppUpdateService
  readonly eventLogService: EventLogService
  /**
   * What the container hands out, not the imported factory of the same name: the factory is called
   * with the services, and this function is its result.
   */
  readonly followLoginLocation: () => Promise<void>
  readonly loggingService: LoggingService
  readonly offlineConfigInitialization: () => Promise<SyncResult>
  readonly offlineLocationInitialization: () => Promise<string>
  readonly offlinePull: (isInitial?: boolean) => Promise<void>
  readonly offlinePush: () => Promise<SyncResult>
  readonly offlineReferenceDataInitialization: (isAuthenticated: boolean) => Promise<void>
  readonly offlineSyncInitialization: (isInitial: boolean) => Promise<void>
  readonly offlineSyncService: OfflineSyncService
  /**
   * Taken from the factory's own return type, so a change there reaches the users of this service
   * without an edit here.
   */
  readonly scheduledJob: ReturnType<typeof scheduledJob>
  readonly scheduledSync: ReturnType<typeof scheduledSync>
  readonly schedulerService: SchedulerService
  readonly syncWatch: SyncWatch
  readonly initSyncInfo: InitSyncInfo
}

/**
 * Functions are wrapped in `asFunction`, so that the container calls them. As singletons they run
 * once for a container, and all who ask share that result. `satisfies` checks the entries against
 * Registrations but keeps the exact keys; it compares nothing with SyncServices.
 */
export const syncServices = {
  ...queueServices,
  appUpdateService: AppUpdateService,
  eventLogService: EventLogService,
  followLoginLocation: asFunction(followLoginLocation).singleton(),
  loggingService: LoggingService,
  offlineConfigInitialization: asFunction(offlineConfigInitialization).singleton(),
  offlineLocationInitialization: asFunction(offlineLocationInitialization).singleton(),
  offlinePull: asFunction(offlinePull).singleton(),
  offlinePush: asFunction(offlinePush).singleton(),
  offlineReferenceDataInitialization: asFunction(offlineReferenceDataInitialization).singleton(),
  offlineSyncInitialization: asFunction(offlineSyncInitialization).singleton(),
  offlineSyncService: OfflineSyncService,
  scheduledJob: asFunction(scheduledJob).singleton(),
  scheduledSync: asFunction(scheduledSync).singleton(),
  schedulerService: SchedulerService,
  syncWatch: SyncWatch,
  initSyncInfo: InitSyncInfo,
} satisfies Registrations
