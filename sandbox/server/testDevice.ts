import { asFunction, asValue } from 'awilix'
import { vi } from 'vitest'
import { type RuntimeServices, runtimeServices } from '../../app/common/appFramework/runtimeServices'
import { createPage, type Registrations } from '../../app/common/page/createPage'
import { Http } from '../../app/common/page/http/http'
import { reportHttpFailures } from '../../app/common/page/http/httpErrors'
import { type PageServices, pageServices } from '../../app/common/page/services'
import type { Constants } from '../../app/common/util/constants/constants'
import { adapterTo } from './adapter'
import { createServer } from './index'

export const WARD = { uuid: 'ward-7', display: 'Ward 7' }

function forgetEverything(): void {
  localStorage.clear()
  for (const cookie of document.cookie.split('; ')) {
    // biome-ignore lint/suspicious/noDocumentCookie: clears whatever is there.
    document.cookie = `${cookie.split('=')[0]}=; path=/; max-age=0`
  }
}

/**
 * For tests: a new device with a hospital's server in the same process. It opens pages one after another, each with
 * services of its own.
 */
export function testDevice(...registrations: readonly Registrations[]) {
  forgetEverything()
  const server = createServer({ patients: 1 })
  const adapter = adapterTo(server)
  const http = asFunction(({ constants }: { constants: Constants }) => new Http({ constants }, adapter)).singleton()
  const navigation = asValue({ current: '', parameters: {}, go: vi.fn(), openPage: vi.fn(), reloadPage: vi.fn() })

  function openPage() {
    const { services } = createPage<PageServices & RuntimeServices>(
      pageServices,
      runtimeServices,
      { http, navigation },
      ...registrations,
    )
    reportHttpFailures(services)
    return services
  }

  /** Everything that the login screen does. Answers the services of the page where it was done. */
  async function logIn(username: string, password: string) {
    const services = openPage()
    const { constants, offlineService, sessionService } = services
    await sessionService.loginUser(username, password, WARD)
    await sessionService.loadCredentials()
    const digest = offlineService.encrypt(password, 'SHA3')
    offlineService.setItem(constants.LoginInformation, { username, password: digest, currentLocation: WARD })
    return services
  }

  return { server, openPage, logIn }
}
