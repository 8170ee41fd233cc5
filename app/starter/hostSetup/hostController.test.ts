/*
 * Tests the check of host texts by itself, and then the controller that relies on it. The
 * controller gets the real local storage, while the question and the opening of a page are mocks,
 * so each test reads the outcome from storage and recorded calls. The shell is a mock too, except
 * in the last test, which fires the real event at the real shell object.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { tabletShell } from '../shell'
import { HostController } from './hostController'
import { isHost } from './isHost'

describe('isHost', () => {
  // Each row is one case with many hosts. The filter keeps those wrongly refused, so a failure
  // lists them by name, not just a false.
  it.each([
    ['192.168.1.10', '0.0.0.0', '255.255.255.255', 'localhost', 'a', 'my-server.example-net', 'Lab-Server.local'],
    ['fe80::1', '::', '::ffff:192.168.1.1', '2001:db8:0:0:0:0:0:1', '1:2:3:4:5:6:7::'],
  ])('accepts %s and the others', (...hosts) => expect(hosts.filter(host => !isHost(host))).toEqual([]))

  // Here the filter keeps the hosts wrongly accepted. A blank or line break at either end counts
  // as wrong, since nothing trims the text.
  it.each([
    [
      '',
      '192.168.1.256',
      '192.168.01.1',
      '1.2.3',
      '1.2.3.4.5',
      '1.2.3.4.',
      '10.0.0.1:8080',
      'myhost:8080',
      ' a',
      'a ',
      'a\n',
      'my server',
    ],
    ['server-', '-server', '2server', 'my..server', 'server.', 'my_server', 'https://server', 'server/path'],
    [
      '[fe80::1]',
      'fe80::1%wlan0',
      'fe80::1::2',
      ':::',
      '1:2:3:4:5:6:7',
      '1:2:3:4:5:6:7:8:9',
      '1:2:3:4:5:6:7::8',
      '1.2.3.4::',
      '::12345',
    ],
  ])('refuses "%s" and the others', (...hosts) => expect(hosts.filter(isHost)).toEqual([]))
})

describe('HostController', () => {
  const confirm = vi.fn<(question: string) => boolean>()
  const openPage = vi.fn()
  const shell = {
    onReady: vi.fn<(listener: () => void) => void>(),
    hideKeyboardAccessoryBar: vi.fn(),
    styleStatusBar: vi.fn(),
  }
  // Built anew in each test, but on the same storage and mocks.
  const controller = () => new HostController({ storage: localStorage, shell, confirm, openPage })

  // Without this, a host stored by one test would send the next controller straight on, and its
  // calls would be counted again.
  beforeEach(() => {
    localStorage.clear()
    vi.clearAllMocks()
  })

  it('refuses a bad host until the next key, and asks nothing', () => {
    const host = controller()
    // Nothing has been typed yet, so this submits the empty text.
    host.submit()
    expect(host.message).toBe('Invalid IP address or hostname ')
    host.type('m')
    expect(host.message).toBe('')
    expect(confirm).not.toHaveBeenCalled()
  })

  it('stores a host as typed once it is confirmed, and opens the setup page', () => {
    const host = controller()
    host.type('Lab-Server.local')
    // The first submit is cancelled and must store nothing but keep the text. The second is
    // confirmed.
    confirm.mockReturnValueOnce(false).mockReturnValueOnce(true)
    host.submit()
    expect([localStorage.length, host.ipValue]).toEqual([0, 'Lab-Server.local'])
    host.submit()
    expect(confirm).toHaveBeenLastCalledWith(
      'You are about to connect to Lab-Server.local Press Ok to continue or Cancel to re-enter IP address.',
    )
    // The spread copies every stored key, so a key too many fails the test as well.
    expect({ ...localStorage }).toEqual({ host: 'Lab-Server.local', offlineRootDir: '/android_asset/www/' })
    expect(openPage).toHaveBeenCalledExactlyOnceWith('offline/index.html#/device/android')
  })

  it.each([
    { stored: 'clinic.local', opened: 1 },
    { stored: '', opened: 0 },
  ])('goes straight on when the shell is ready and the stored host is "$stored": $opened', ({ stored, opened }) => {
    localStorage.setItem('host', stored)
    controller().start()
    expect(openPage).not.toHaveBeenCalled()
    // The mocked shell only records its listener. Calling it by hand shows that nothing opens
    // before the shell is ready.
    shell.onReady.mock.lastCall?.[0]()
    expect(openPage).toHaveBeenCalledTimes(opened)
  })

  it('goes on under a shell that has only the event, in a web view with a class "Keyboard" of its own', () => {
    // This class lacks the method that the shell object calls, so the call must be skipped and not
    // throw.
    vi.stubGlobal('Keyboard', class {})
    localStorage.setItem('host', 'clinic.local')
    new HostController({ storage: localStorage, shell: tabletShell, confirm, openPage }).start()
    document.dispatchEvent(new Event('deviceready'))
    expect(openPage).toHaveBeenCalledOnce()
  })
})
