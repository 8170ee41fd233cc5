import { isSetting } from '../../../page/http/answers'
import { failureStatus } from '../../../page/http/http'
import { logErrorAnswer } from '../download'
import { DATABASE_RULE, downloadConfiguration } from '../offlineConfigInitialization'
import type { PullServices } from './pullServices'

/** The one category of servers that did not yet tell patients, encounters and the rest apart. */
const FORMER_CATEGORY = 'transactionalData'

/** Asks the server anew what there is to download, when the device only knows the former category. */
export async function migrateCategories(services: PullServices): Promise<void> {
  const { eventLogService, offlineService } = services
  if (!offlineService.getItem<readonly string[]>('eventLogCategories')?.includes(FORMER_CATEGORY)) return
  const [categories] = await Promise.all([
    eventLogService.getEventCategoriesToBeSynced(),
    readLocationSetting(services),
  ])
  offlineService.setItem('eventLogCategories', categories.data)
}

async function readLocationSetting(services: PullServices): Promise<void> {
  const { constants, eventLogService, offlineService } = services
  const { data } = await eventLogService.getDataForUrl<boolean>(
    `${constants.globalPropertyUrl}?property=allowMultipleLoginLocation`,
    { accepts: isSetting },
  )
  offlineService.setItem('allowMultipleLoginLocation', data)
  if (data) await downloadConfiguration(services, DATABASE_RULE).catch(failure => reportMissingRule(services, failure))
}

async function reportMissingRule(
  { constants, loggingService, messagingService }: PullServices,
  failure: unknown,
): Promise<void> {
  if (failureStatus(failure) === 304) return
  messagingService.showMessage('error', constants.offlineErrorMessages.dbNameConditionNotPresent)
  await logErrorAnswer(loggingService, failure)
}
