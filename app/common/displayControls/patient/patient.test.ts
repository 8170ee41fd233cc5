import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { aClinicalPage, dashboardOf } from '../../../../tests/device/clinicalPage'
import { platforms } from '../../../../tests/device/testDevice'
import { PatientContextController } from './patientContextController'
import { PatientProfileController, type ProfileConfig } from './patientProfileController'
import { attributeText } from './patientTexts'

const { inpatient, tuberculosis } = cases

describe.each([...platforms, 'online'] as const)('the profile on %s', platform => {
  it('tells age, address and attributes in words, and online relationships and admission', async () => {
    const { open, page } = await aClinicalPage({ platform })
    const [stay] = (await open(dashboardOf(inpatient))).visitHistory.visits
    const profileOf = async (patientUuid: string, config: ProfileConfig, visitUuid?: string) => {
      const controller = new PatientProfileController(page, { patientUuid, config, visitUuid })
      controller.start()()
      await controller.profile.run()
      await vi.waitFor(() => expect(page.spinner.isWaiting).toBe(false))
      return { ...controller.profile.value, isAdmitted: controller.hasBeenAdmitted }
    }
    const config = {
      ageLimit: 5,
      showDOB: false,
      addressFields: ['address3', 'cityVillage'],
      patientAttributes: ['no'],
    }
    const admitted = await profileOf(inpatient.uuid, config, stay?.uuid)
    expect(admitted).toMatchObject({
      genderAndAge: 'Male, 47 years',
      addressLine: admitted.patient?.address.cityVillage,
      showsDateOfBirth: false,
      attributes: [],
      isAdmitted: platform === 'online',
    })
    const related = await profileOf(tuberculosis.uuid, {})
    const sibling = {
      label: 'Sibling',
      address: expect.stringMatching(/^\.\.\/clinical\/index\.html#\/default\/patient\//),
    }
    expect(related.genderAndAge).toMatch(/^Male, 35 years \d+ months/)
    expect(related).toMatchObject({ showsDateOfBirth: true, relationships: platform === 'online' ? [sibling] : [] })
  })
})

it('heads a screen with the preferred number, and with the known name while the server is silent', async () => {
  const patientContext = { personAttributes: ['card', 'insured', 'until'], preferredIdentifier: 'card' }
  const { open, page, device } = await aClinicalPage({ files: { 'app.json': { config: { patientContext } } } })
  const { patient } = (await open(dashboardOf(inpatient))).patientContext
  const head = new PatientContextController(page, { patient })
  device.server.faults.add({ request: '*/patientcontext', cut: true, times: 1 })
  onTestFinished(head.start())
  await vi.waitUntil(() => head.context.state !== 'loading')
  expect([head.name, head.identifier]).toEqual(['Dambar Khatri', 'ZAN100002'])
  const personAttributes = {
    card: { description: 'Card', value: 'C-7' },
    insured: { description: 'Insured', value: 'true' },
    until: { description: 'Until', value: '2027-03-05T00:00:00.000+1400' },
  }
  const body = { givenName: 'Dambar', gender: 'M', additionalPatientIdentifiers: { Passport: 'P1' }, personAttributes }
  device.server.faults.add({ request: '*/patientcontext', status: 200, body: { ...body, uuid: patient.uuid } })
  page.pageEvents.emit('event:synchronised')
  await vi.waitFor(() => expect(head.identifier).toBe('C-7'))
  expect([head.identifier, head.facts]).toEqual(['C-7', ['Male', 'Passport: P1', 'Insured: Yes', 'Until: 05 Mar 27']])
  expect(new PatientContextController(page, { patient, showNameAndImage: false }).name).toBe('')
})

it('writes values as people do', () => {
  expect([true, 'true', { display: 'Farmer' }, 0, null].map(value => attributeText(value))).toEqual([
    'Yes',
    'Yes',
    'Farmer',
    '0',
    '',
  ])
})
