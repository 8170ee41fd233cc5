import { asValue } from 'awilix'
import { expect, it, vi } from 'vitest'
import { platformServices } from '../../common/offline/platformServices'
import { createPage } from '../../common/page/createPage'
import { pageServices } from '../../common/page/services'
import { uiHelperServices } from '../../common/uiHelper/uiHelperServices'
import type { HomeServices } from '../homeServices'
import { ErrorLogController } from './errorLogController'

const getAllLogs = vi.fn()
const { services } = createPage<HomeServices>(pageServices, platformServices, uiHelperServices, {
  offlineDbService: asValue({ getAllLogs }),
})

it('shows the newest failure first, with its trace read', async () => {
  getAllLogs.mockResolvedValueOnce([
    { uuid: 'old', logDateTime: '2026-12-25T08:00:00Z', stackTrace: 'no JSON' },
    { uuid: 'new', logDateTime: '2026-12-26T08:00:00Z', stackTrace: '{"errorMessage":"x"}' },
  ])
  const controller = new ErrorLogController(services)
  await controller.load()
  expect(controller.errorLogs).toMatchObject([
    { uuid: 'new', stackTrace: { errorMessage: 'x' } },
    { uuid: 'old', stackTrace: 'no JSON' },
  ])
})

it('never takes a failed read for an empty log', async () => {
  vi.stubGlobal('reportError', () => undefined)
  getAllLogs.mockRejectedValueOnce(new Error('locked')).mockResolvedValueOnce([])
  const controller = new ErrorLogController(services)
  await controller.load()
  expect([controller.hasFailed, controller.errorLogs]).toEqual([true, null])
  await controller.load()
  expect([controller.hasFailed, controller.errorLogs]).toEqual([false, []])
})
