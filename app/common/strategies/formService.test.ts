import { expect, it } from 'vitest'
import { conceptUuid } from '../../../sandbox/server/hospital/dictionary'
import { aDevice, platforms } from '../../../tests/device/testDevice'
import { formsToOffer } from './formVersions'

it.each([
  [['9', '10'], '10'],
  [['1.10', 'draft'], 'draft'],
])('of the versions %j offers %s', (versions, latest) => {
  const forms = versions.map(version => ({ uuid: version, name: 'Triage', version }))
  expect(formsToOffer(forms, [{ formFieldPath: 'Triage.1/1-0' } as never])).toEqual([
    forms.find(({ uuid }) => uuid === latest),
  ])
})

it.each([...platforms, 'online'] as const)(
  'on %s offers the latest of each form, and an encounter the one it was filled in with',
  async platform => {
    const device = await (await aDevice({ platform })).setUp()
    const { encounterService, formService, sessionService } = device.openPage()
    await sessionService.loadCredentials()
    const triage = async (encounterUuid?: string) =>
      (await formService.getFormList(encounterUuid)).data.filter(({ name }) => name === 'Triage')
    const pulse = { concept: { uuid: conceptUuid('Pulse'), name: 'Pulse' }, value: 70, formFieldPath: 'Triage.1/1-0' }
    const patientUuid = device.server.hospital.population.uuidAt(0)
    const { data: saved } = await encounterService.create({ patientUuid, observations: [pulse] })
    const [latest, used] = [await triage(), await triage(saved.encounterUuid)]
    expect([latest, used]).toMatchObject([[{ version: '2' }], [{ version: '1' }]])
    const { data: form } = await formService.getFormDetail(used[0]?.uuid ?? '')
    expect(form?.resources).toMatchObject([{ value: expect.stringContaining('"version":"1"') }])
  },
  30_000,
)
