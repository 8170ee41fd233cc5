import { expect, it, vi } from 'vitest'
import { aClinicalPage } from '../../../tests/device/clinicalPage'
import { encounterProviders } from '../../common/strategies/encounterProviders'
import { PatientListHeaderController } from './patientListHeaderController'

async function aDialog(user?: string) {
  const { device, open, page } = await aClinicalPage({ user })
  device.time = new Date(2026, 11, 26, 10)
  await open('/default/patient/search')
  const reloadPage = vi.spyOn(page.navigation, 'reloadPage').mockReturnValue()
  const header = new PatientListHeaderController(page)
  const show = async () => {
    header.popUpHandler()
    await vi.waitFor(() => expect(header.locations.state).toBe('shown'))
  }
  const pick = async (name: string) => {
    const [provider = {}] = header.getProviderDataResults(await header.getProviderList(name))
    header.providerSelected(provider)
    return provider
  }
  await show()
  return { device, page, header, reloadPage, show, pick }
}

it('sets place, clinician and day, and takes clinician and day back', async () => {
  const { page, header, reloadPage, show, pick } = await aDialog()
  expect([header.getTitle(), header.date]).toEqual(['OPD', '2026-12-26'])
  header.selectedLocationUuid = header.locations.value?.find(({ display }) => display === 'Ward 7')?.uuid ?? null
  header.date = '2026-12-24'
  const nurse = await pick('Hema')
  await header.windowReload()
  expect([header.getTitle(), reloadPage.mock.calls.length]).toEqual(['Ward 7,Hema Rawal,24 Dec 26', 1])
  expect(encounterProviders(page)).toEqual([{ uuid: (nurse as { uuid?: string }).uuid }])
  expect(page.clinicalController.actedFor()).toBe('Hema Rawal')

  await show()
  header.clearProvider('Hema Rawa')
  header.date = '2026-12-26'
  await header.windowReload()
  expect([header.getTitle(), page.clinicalController.retrospectiveClass()]).toEqual(['Ward 7', false])
  expect(encounterProviders(page)).toEqual([page.session.currentProvider])
})

it('dates nothing back when today has ended under the open dialog', async () => {
  const { device, header, page } = await aDialog()
  device.time = new Date(2026, 11, 27, 7)
  await header.windowReload()
  expect([header.getTitle(), page.clinicalController.retrospectiveClass()]).toEqual(['OPD', false])
})

it.each(['2026-12-27', '20261-01-01'])('changes nothing for the typed day %s', async day => {
  const { header, reloadPage, pick } = await aDialog()
  await pick('Hema')
  header.date = day
  await header.windowReload()
  expect([header.isDateWrong, header.getTitle(), reloadPage.mock.calls]).toEqual([true, 'OPD', []])
})

it('changes nothing for a name that was typed and not picked, also over the one before', async () => {
  const { header, reloadPage, pick } = await aDialog()
  await pick('Hema')
  header.clearProvider('Prakash Dhami')
  await header.windowReload()
  expect([header.encounterProvider, header.isProviderUnknown, reloadPage.mock.calls]).toEqual([
    'Prakash Dhami',
    true,
    [],
  ])
  await pick('Prakash')
  await header.windowReload()
  expect(header.getTitle()).toBe('OPD,Prakash Dhami')
})

it('takes the first letter of a name after registration has left the user as the clinician', async () => {
  const { page, header, show } = await aDialog()
  page.$zanvikCookieStore.put(page.constants.grantProviderAccessDataCookieName, page.session.currentProvider)
  expect(page.clinicalController.actedFor()).toBeUndefined()
  await show()
  header.clearProvider('H')
  expect(header.encounterProvider).toBe('H')
})

it('offers each user what the privileges allow', async () => {
  const { header } = await aDialog('nurse')
  const privileges = ['locationPickerPrivilege', 'onBehalfOfPrivilege', 'retrospectivePrivilege'] as const
  expect([header.isOffered, ...privileges.map(name => header.may(name))]).toEqual([true, true, false, false])
})
