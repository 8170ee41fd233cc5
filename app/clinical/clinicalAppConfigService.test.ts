// @vitest-environment node
import { expect, it } from 'vitest'
import { AppDescriptor } from '../common/appFramework/appDescriptor'
import { MergeService } from '../common/appFramework/mergeService'
import { recordNames } from '../common/util/constants/constants'
import { ClinicalAppConfigService } from './clinicalAppConfigService'
import { UrlHelper } from './urlHelper'

function configured(config: object, pages: Readonly<Record<string, object>>, parameters = {}) {
  const settings = { retrieveUserCallback: () => null, mergeService: new MergeService() }
  const descriptor = new AppDescriptor('clinical', settings)
  descriptor.setDefinition({ config: { ...config } })
  for (const [page, content] of Object.entries(pages)) descriptor.addConfigForPage(page, { ...content })
  const navigation = { parameters }
  const appService = { getAppDescriptor: () => descriptor }
  const urlHelper = new UrlHelper({ navigation })
  return new ClinicalAppConfigService({ appService, constants: recordNames, navigation, urlHelper })
}

it.each([
  ['what is configured', { a: 1 }, { a: 1 }, 1],
  ['nothing of what is not', undefined, {}, undefined],
])('answers %s', (_, given, whole, member) => {
  const pages = given && { visit: given, medication: given }
  const config = configured(given ? { conceptSetUI: given, visitPage: given, printConfig: given } : {}, pages ?? {})
  expect([
    config.getVisitPageConfig(),
    config.getVisitConfig(),
    config.getMedicationConfig(),
    config.getPrintConfig(),
  ]).toEqual([whole, whole, whole, whole])
  expect([config.getVisitPageConfig('a'), config.getConceptConfig('a')]).toEqual([member, member])
})

it('leads into the consultation of the open enrolment without a default board, too', () => {
  const config = configured({}, {}, { patientUuid: 'p', programUuid: 'tb', enrollment: 'e' })
  expect(config.getConsultationBoardLink()).toBe(
    '/default/patient/p/dashboard/consultation?programUuid=tb&enrollment=e',
  )
})
