import { asValue } from 'awilix'
import { platformServices } from '../../app/common/offline/platformServices'
import type { StoreUnderTest } from '../../app/common/offline/store/storeCases'
import { type StoreServices, storeServices } from '../../app/common/offline/store/storeServices'
import { createPage } from '../../app/common/page/createPage'
import { pageServices } from '../../app/common/page/services'

export interface StorePage {
  /** Calls one of the store's faces, and answers what it answered or why it failed. */
  call(face: Face, operation: string, args: readonly unknown[]): Promise<{ readonly answer: unknown } | { readonly failure: object }>
  /** Calls one after another and answers how long each took, in milliseconds. */
  time(face: Face, operation: string, calls: readonly (readonly unknown[])[]): Promise<number[]>
}
export type Face = 'offlineDbService' | 'androidDbService'

const eventLogService = asValue({ getDataForUrl: () => Promise.reject(new Error('There is no server here')) })
const { services } = createPage<StoreServices>(pageServices, platformServices, storeServices, { eventLogService })
const { androidDbService, offlineDbService, offlineSearchDbService, AndroidOfflineService } = services

const faces: Readonly<Record<Face, StoreUnderTest>> = {
  offlineDbService: Object.assign(offlineDbService, { search: offlineSearchDbService.search.bind(offlineSearchDbService) }),
  androidDbService: Object.assign(androidDbService, {
    search: async (parameters: object) => JSON.parse(AndroidOfflineService.search(JSON.stringify(parameters))),
  }),
}

const page: StorePage = {
  async call(face, operation, args) {
    const work = faces[face][operation as keyof StoreUnderTest] as (...args: readonly unknown[]) => unknown
    try {
      return { answer: await work.apply(faces[face], [...args]) }
    } catch (failure) {
      const { message, code, isOfflineApp } = failure as Error & Record<string, unknown>
      return { failure: { message, code, isOfflineApp } }
    }
  },
  async time(face, operation, calls) {
    const times: number[] = []
    for (const args of calls) {
      const start = performance.now()
      const result = await this.call(face, operation, args)
      if ('failure' in result) throw Object.assign(new Error(), result.failure)
      times.push(performance.now() - start)
    }
    return times
  },
}
Object.assign(window, { page })
