import { fireEvent, screen, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { ObservationRecord } from '../../records/encounter'
import { anObservation } from '../../records/testRecords'
import { ObsToObsFlowSheet } from '../flowSheet/ObsToObsFlowSheet'
import { aClinic, child, longTerm, textOf, textsOf } from '../frame/testControls'
import { displayEntries } from './displayEntries'
import { LatestObs } from './LatestObs'
import { ShowObservations } from './ShowObservation'
import { ZanvikObservation } from './ZanvikObservation'

it.each(['online', 'chrome-app', 'android'] as const)(
  'shows the newest group open on %s, forms arranged, and prints all open',
  async platform => {
    const { show } = await aClinic(platform)
    const config = { conceptNames: ['Chief Complaint', 'Chronic Care Review', 'Tobacco Use'], numberOfVisits: 2 }
    const control = <ZanvikObservation patient={longTerm} config={config} />
    const { text } = await show(control)
    expect(text).toContain(
      'Diagnosed In Mar 19 Foot Check Numb, Feels Touch Ulcer Ulcer Site Heel Ulcer Width 1.5 cm Measured after cleaning.',
    )
    expect(text).toContain('Advice Topics Diet, Foot Care')
    expect(text).toMatch(
      /Weeks to Next Review 4 weeks .*Chief Complaint Weakness .*Chief Complaint Joint Pain Tobacco Use In the past/,
    )
    expect(screen.getByRole('img', { name: 'Ulcer Picture' }).getAttribute('src')).toBe(
      '/document_images/samples/heel_thumbnail.svg',
    )
    expect(text).not.toContain('2.5 cm')
    fireEvent.click(screen.getByRole('button', { expanded: false }))
    expect(screen.getByText('2.5 cm')).toBeTruthy()

    const printed = await show(control, { printed: true })
    expect(printed.text).toContain('2.5 cm')
    expect(printed.text).not.toContain('Ulcer Picture')
  },
)

it.each(['chrome-app', 'android'] as const)(
  'finds on %s the latest weight with its day, though a clerk took it on another sheet',
  async platform => {
    const { show } = await aClinic(platform)
    const { text } = await show(<LatestObs patientUuid={child.uuid} conceptNames={['Weight', 'Height']} />)
    expect(text).toMatch(/^Weight · \d\d \w{3} \d\d 10.4 kg Height · \d\d \w{3} \d\d 84 cm$/)
  },
)

it.each(['chrome-app', 'android'] as const)(
  'knows on %s a value with its details by the name of their group and by that of the answer',
  async platform => {
    const { page, show } = await aClinic(platform)
    const part = (name: string, value: unknown, dataType: string, conceptClass = 'Misc') =>
      anObservation(name, value, { concept: { uuid: name, name, conceptClass, dataType } })
    const withDetails = (answer: ObservationRecord) => ({
      ...part(`${answer.concept.name} Data`, null, 'N/A', 'Concept Details'),
      groupMembers: [answer],
    })
    const values = [part('Illness Control', { name: 'Good' }, 'Coded'), part('Clinic Sugar', 120, 'Numeric')]
    const review = { ...part('Chronic Care Review', null, 'N/A'), groupMembers: values.map(withDetails) }
    await page.encounterService.create({ patientUuid: child.uuid, observations: [review] })
    const textWith = async (config: object) =>
      (await show(<ZanvikObservation patient={child} config={{ numberOfVisits: 1, ...config }} />)).text
    const conceptNames = ['Chronic Care Review']
    for (const name of ['Illness Control', 'Illness Control Data']) {
      expect(await textWith({ conceptNames: [name] })).toMatch(/Good$/)
      expect(await textWith({ conceptNames, obsIgnoreList: [name] })).toMatch(/Review Clinic Sugar 120$/)
    }
    for (const name of ['Clinic Sugar', 'Clinic Sugar Data']) {
      expect(await textWith({ conceptNames: [name] })).toMatch(/120$/)
      expect(await textWith({ conceptNames, obsIgnoreList: [name] })).toMatch(/Good$/)
    }
  },
)

it.each(['online', 'chrome-app', 'android'] as const)(
  'leaves out on %s what is to be ignored, with a group that then holds nothing',
  async platform => {
    const { show } = await aClinic(platform)
    const textWithout = async (obsIgnoreList: readonly string[]) => {
      const config = { conceptNames: ['Registration Visit'], numberOfVisits: 9, obsIgnoreList }
      const { text } = await show(<ZanvikObservation patient={child} config={config} />)
      return text
    }
    expect(await textWithout([])).toContain('Height 84 cm')
    const rest = await textWithout(['Height'])
    expect(rest).toContain('Weight')
    expect(rest).not.toContain('Height')
    expect(await textWithout(['Height', 'Weight'])).not.toContain('Registration Visit')
  },
)

it.each(['online', 'chrome-app', 'android'] as const)(
  'shows on %s only the newest or the first value where no other is asked for',
  async platform => {
    const { page, show } = await aClinic(platform)
    const weights = async (scope?: string) => {
      const config = { conceptNames: ['Weight'], numberOfVisits: 3, showGroupDateTime: false, scope }
      return (await show(<ZanvikObservation patient={longTerm} config={config} />)).text
    }
    expect(await weights()).toBe('Weight 66 kg Weight 66.5 kg Weight 67 kg')
    expect([await weights('latest'), await weights('initial')]).toEqual(['Weight 66 kg', 'Weight 67 kg'])
    if (platform === 'online') return
    const weight = anObservation('Weight', 65, { concept: { uuid: 'weight', name: 'Weight', units: 'kg' } })
    await page.encounterService.create({ patientUuid: longTerm.uuid, observations: [weight] })
    expect([await weights('latest'), await weights('initial')]).toEqual(['Weight 65 kg', 'Weight 67 kg'])
  },
)

it('shows a form that is not sent yet under one heading, also a mere member of its groups, and a field by its label', async () => {
  const { page, show } = await aClinic('android')
  const onForm = (name: string, value: unknown, place: string, more = {}) =>
    anObservation(name, value, { formFieldPath: `Growth.1/${place}`, formNamespace: 'Zanvik', ...more })
  const groupMembers = [onForm('Weight', 65, '2-0')]
  const temperature = anObservation('Temperature', 38, { label: 'Fever' })
  const observations = [onForm('Nutrition', null, '1-0', { groupMembers }), onForm('Pulse', 71, '3-0'), temperature]
  await page.encounterService.create({ patientUuid: longTerm.uuid, observations })
  const config = { conceptNames: ['Weight', 'Pulse', 'Temperature'], numberOfVisits: 1 }
  const { text } = await show(<ZanvikObservation patient={longTerm} config={config} />)
  expect(text.match(/Growth|Weight 65|Pulse 71|Fever 38/g)).toEqual(['Fever 38', 'Growth', 'Weight 65', 'Pulse 71'])
})

it('names the places and people that a form has recorded by their numbers, and says of others what they are', async () => {
  const { device, show } = await aClinic('chrome-app')
  const onCard = (name: string, value: string | number, place: string) =>
    anObservation(name, value, { concept: { uuid: name, name, dataType: 'Complex' }, formFieldPath: place })
  const observations = [
    onCard('Planned for', '2', 'Pregnancy Card.1/15-0'),
    onCard('Attended by', 999, 'Pregnancy Card.1/16-0'),
  ]
  const control = <ZanvikObservation patient={longTerm} observations={observations} />
  const { faults } = device.server
  faults.add({ request: 'GET *location*', cut: true, times: 1 })
  expect((await show(control)).text).toMatch(/Planned for FORM_UNNAMED_ENTRY/)
  const answer = faults.hold('*')
  expect((await show(control, { printed: true })).text).toMatch(/Planned for FORM_UNNAMED_ENTRY/)
  expect((await show(control)).text).toMatch(/Planned for …/)
  answer()
  await waitFor(() => expect(textOf(document.body)).toMatch(/Planned for OPD .*Attended by FORM_UNNAMED_ENTRY/))
  device.loseServer()
  expect((await show(control)).text).toMatch(/Planned for OPD/)
})

it('shows findings although the server still owes what only arranges or names them, and then arranges them', async () => {
  const { server, show } = await aClinic('online')
  const [answer] = ['*/form*', '*/concept*'].map(owed => server.faults.hold(owed))
  const pulse = anObservation('Pulse', 71, { formFieldPath: 'Triage.2/1-0' })
  const began = performance.now()
  const { text } = await show(
    <>
      <ZanvikObservation patient={longTerm} observations={[pulse]} />
      <ObsToObsFlowSheet patient={longTerm} section={{ dashboardConfig: { templateName: 'Chronic Care Review' } }} />
    </>,
  )
  expect(text).toMatch(/Triage Pulse 71 .*Heel/)
  expect(performance.now() - began).toBeLessThan(8000)
  answer?.()
  await waitFor(() => expect(textOf(document.body)).toContain('Triage Measured Pulse 71'))
})

it('leaves open what somebody has opened when a synchronisation has brought something', async () => {
  const { page, settled, show } = await aClinic('chrome-app')
  const config = { conceptNames: ['Chronic Care Review', 'Pulse'], numberOfVisits: 2 }
  await show(<ZanvikObservation patient={longTerm} config={config} />)
  fireEvent.click(screen.getByRole('button', { expanded: false }))
  const opened = screen.getByText('2.5 cm')
  await page.encounterService.create({ patientUuid: longTerm.uuid, observations: [anObservation('Pulse', 71)] })
  page.pageEvents.emit('event:synchronised')
  await settled()
  expect([screen.getByText('71').isConnected, opened.isConnected]).toEqual([true, true])
})

it('keeps the details of a value open where another one comes before it', async () => {
  const { show } = await aClinic('online')
  const [pulse, weight] = [
    anObservation('Pulse', 71, { providers: [{ uuid: 'n', name: 'Nurse' }] }),
    anObservation('Weight', 60),
  ]
  const drawn = (...records: ObservationRecord[]) => (
    <ShowObservations entries={displayEntries(records, {})} patient={longTerm} showDetailsButton />
  )
  const { redraw } = await show(drawn(pulse))
  fireEvent.click(screen.getByRole('button', { name: 'SHOW_DETAILS_KEY' }))
  redraw(drawn(weight, pulse))
  expect(textsOf('.finding-row')).toEqual(['Weight 60', expect.stringMatching(/^Pulse 71 Nurse/)])
})

it('names the concept of each group where groups follow the concepts', async () => {
  const { show } = await aClinic('online')
  const config = { conceptNames: ['Temperature', 'Pulse'], persistOrderOfConcepts: true }
  await show(<ZanvikObservation patient={longTerm} config={config} />)
  expect(textsOf('.fold-head')).toEqual([
    expect.stringMatching(/^\d\d .* · Temperature$/),
    expect.stringMatching(/^\d\d .* · Pulse$/),
  ])
})

it('draws each kind of value, and tells what is abnormal in a word', async () => {
  const { show } = await aClinic('online')
  const concept = (name: string, more = {}) => ({ concept: { uuid: name, name, ...more } })
  const signed = {
    creatorName: 'Clerk',
    providers: [{ uuid: 'p', name: 'Doctor' }],
    observationDateTime: '2026-03-01T09:05',
  }
  const observations = [
    anObservation('Pulse', 0, {
      ...concept('Pulse', { units: '/min', lowNormal: 60 }),
      hiNormal: 100,
      abnormal: false,
      interpretation: 'CRITICALLY_LOW',
      ...signed,
    }),
    anObservation('Note', '<b>pale</b>', { comment: 'Seen by lamp', ...signed }),
    anObservation('Scan', '../a b.pdf', concept('Scan', { conceptClass: 'Image' })),
    anObservation('Gait', 'walk.mp4', concept('Gait', { conceptClass: 'Video' })),
    anObservation('Unasked', 1),
  ]
  const config = { conceptNames: ['pulse', 'NOTE', 'Scan', 'Gait'], showDetailsButton: true, showGroupDateTime: false }
  await show(<ZanvikObservation patient={longTerm} observations={observations} config={config} />)
  const rows = () => textsOf('.finding-row')
  expect(rows()).toContain('Pulse (60 - 100) 0 /min ABNORMAL_VALUE_KEY')
  expect(rows()).toContain('Note <b>pale</b> Seen by lamp Clerk on behalf of Doctor 9:05 am')
  expect(rows()).toHaveLength(4)
  expect(screen.getAllByRole('link').map(link => link.getAttribute('href'))).toEqual([
    '/document_images/a%20b.pdf',
    '/document_images/walk.mp4',
  ])
  const buttons = screen.getAllByRole('button', { name: 'SHOW_DETAILS_KEY' })
  expect(buttons).toHaveLength(3)
  for (const button of buttons) fireEvent.click(button)
  expect(rows()).toContain('Pulse (60 - 100) 0 /min ABNORMAL_VALUE_KEY Clerk on behalf of Doctor 9:05 am')
})

it('writes a value and its range with the decimal sign of the language', async () => {
  const { show } = await aClinic('online')
  document.documentElement.lang = 'fr'
  const concept = { uuid: 'density', name: 'Density', lowNormal: 1.005, hiNormal: 1.025 }
  const config = { conceptNames: ['Density'], showGroupDateTime: false }
  const observations = [anObservation('Density', 1.015, { concept })]
  await show(<ZanvikObservation patient={longTerm} observations={observations} config={config} />)
  document.documentElement.lang = 'en'
  expect(textsOf('.finding-row')).toEqual(['Density (1,005 - 1,025) 1,015'])
})

it('says what it has looked for and not found', async () => {
  const { page, show } = await aClinic('online')
  const withValues = (key: string, values = {}) => [key, ...Object.values(values)].join(' ')
  vi.spyOn(page.$zanvikTranslate, 'translate').mockImplementation(withValues)
  const conceptNames = ['Fundal Height', 'Danger Signs', 'Pregnancies', 'Living Children']
  const { text } = await show(<ZanvikObservation patient={child} config={{ conceptNames }} sectionTitle="Card" />)
  expect(text).toContain('Card (Fundal Height, Danger Signs, Pregnancies …)')
})
