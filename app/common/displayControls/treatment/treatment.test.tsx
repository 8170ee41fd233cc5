/*
 * Renders the treatment and prescription controls, at times beside other controls, in a simulated
 * clinic and checks the text that comes out. `aClinic` gives a test its platform, its page with
 * the services, and `show`, which draws an element and returns its text. Orders get in through the
 * encounter service, through records written to the hospital, or through a canned answer in
 * `server.faults`, and must be there before `show` loads them. Tests on a device cut the server
 * off first, and those that go on to the push restore it, await `synchronise` and show the same
 * element again. Expected labels are translation keys.
 */
import { act } from '@testing-library/react'
import { expect, it, onTestFinished, vi } from 'vitest'
import { drug, obs } from '../../../../sandbox/server/hospital/cases/chart'
import { stopOf } from '../../domain/merge/drugs/drugOrderChanges'
import type { PatientDisplayRecord } from '../../domain/patient/patientMapper'
import { aVisit } from '../../records/testRecords'
import { VisitSummary } from '../../uiHelper/display/visitSummary'
import { DateUtil } from '../../util/dates/dateUtil'
import { ZanvikDiagnosis } from '../diagnosis/ZanvikDiagnosis'
import { aClinic, child, inpatient, longTerm, textsOf } from '../frame/testControls'
import { ZanvikObservation } from '../observation/ZanvikObservation'
import { Prescription } from './Prescription'
import { TreatmentData } from './TreatmentData'

/**
 * Goes two hours further back than whole days, so `daysAgo(0)` gives yesterday's date when the
 * tests run before two in the morning. An order stopped 7,200,000 ms ago therefore matches it at
 * any hour.
 */
const daysAgo = (days: number) => DateUtil.formatDateWithoutTime(new Date(Date.now() - days * 86_400_000 - 7_200_000))
const particulars = { name: 'Sanu Bohara', gender: 'F', address: { cityVillage: 'Rampur' } }
/**
 * The patient's own fields are spread last and win over the particulars, which only fill in what
 * the test patient lacks.
 */
const prescriptionOf = (patient: object) => (
  <Prescription patient={{ ...particulars, ...patient } as PatientDisplayRecord} />
)

it.each(['chrome-app', 'android'] as const)(
  'shows at once what %s has saved without a network, and once after the push',
  async platform => {
    const { device, page, show } = await aClinic(platform)
    // All four controls are drawn as one element, so that a single text shows how often each entry
    // appears across the record.
    const record = (
      <>
        <ZanvikObservation patient={child} config={{ conceptNames: ['Pain Score'] }} />
        <ZanvikDiagnosis patientUuid={child.uuid} />
        <TreatmentData params={{ patientUuid: child.uuid }} />
        {prescriptionOf(child)}
      </>
    )
    // Splitting at a word gives one piece more than the word has occurrences, hence the minus one:
    // a text with "Scabies" once falls into two pieces and counts 1.
    const counted = (text: string) =>
      ['7 of 10', 'Scabies', 'Cetirizine', 'Albendazole', 'NOT_SENT_YET_KEY'].map(part => text.split(part).length - 1)
    const backInReach = device.loseServer()
    // The units are overridden with "of 10" so that the value 7 reads as the "7 of 10" that
    // `counted` looks for.
    await page.encounterService.create({
      patientUuid: child.uuid,
      providers: [{ uuid: page.session.currentProvider?.uuid ?? '' }],
      observations: [{ ...obs('Pain Score', 7), concept: { ...obs('Pain Score', 7).concept, units: 'of 10' } }],
      zanvikDiagnoses: [
        {
          freeTextAnswer: 'Scabies',
          order: 'PRIMARY',
          certainty: 'PRESUMED',
          existingObs: null,
          diagnosisDateTime: null,
        },
      ],
      drugOrders: [drug('Cetirizine 10 mg Tablet', 5), drug('Albendazole 400 mg Tablet', 1)],
    })
    const before = (await show(record)).text
    // The drugs count twice because both the treatments and the prescription list them; the
    // observation and the diagnosis have one control each.
    expect(counted(before)).toEqual([1, 1, 2, 2, 5])
    expect(before).toContain(`DIAGNOSIS_IS_PRIMARY_KEY ${DateUtil.formatDateWithoutTime(new Date())}`)
    expect(before).toContain(`PRESCRIPTION_VISIT_DATE_KEY ${DateUtil.formatDateWithoutTime(new Date())}`)
    expect(before).toContain(`( ${page.session.currentProvider?.name} )`)
    backInReach()
    await device.synchronise()
    // The first four counts must not change with the push. They would rise if the device's own
    // copy were listed beside the one that came back from the server, and the last falls to 0 once
    // nothing waits to be sent.
    expect(counted((await show(record)).text)).toEqual([1, 1, 2, 2, 0])
  },
)

it("keeps an earlier visit's drugs off today's prescription, but in sight for as long as they are taken", async () => {
  const { device, page, show } = await aClinic('chrome-app')
  const treatments = <TreatmentData params={{ patientUuid: longTerm.uuid, showOtherActive: true }} />
  // Checks the visit date on every call, so it is tested both before and after the push, and
  // returns the row headings, one for each printed drug.
  const prescribed = async () => {
    const { text } = await show(prescriptionOf(longTerm), { printed: true })
    expect(text).toContain(`PRESCRIPTION_VISIT_DATE_KEY ${DateUtil.formatDateWithoutTime(new Date())}`)
    return textsOf('tbody th')
  }
  const backInReach = device.loseServer()
  await page.encounterService.create({ patientUuid: longTerm.uuid, drugOrders: [drug('Cetirizine 10 mg Tablet', 5)] })
  expect(await prescribed()).toEqual([expect.stringContaining('Cetirizine')])
  await show(treatments)
  // Without the server, the older drugs stand in a section of their own visit, dated five days
  // back, after today's section.
  expect(textsOf('.treatments').slice(0, 2)).toEqual([
    expect.stringMatching(`${DateUtil.formatDateWithoutTime(new Date())} Cetirizine`),
    expect.stringMatching(`${daysAgo(5)} .*Metformin`),
  ])
  backInReach()
  await device.synchronise()
  expect(await prescribed()).toEqual([expect.stringContaining('Cetirizine')])
  await show(treatments)
  // After the push, Metformin moves to the section of other active drugs, which comes last because
  // the controller adds it after the visits' sections. Enalapril is missing there since it has
  // been stopped.
  expect(textsOf('.treatments').at(-1)).toMatch(/^OTHER_ACTIVE_DRUGS_KEY .*Metformin/)
  expect(textsOf('.treatments').at(-1)).not.toContain('Enalapril')
})

it('calls a drug active until it has run out, also on a page that stays open', async () => {
  // Only the date and the intervals are faked. `setTimeout` stays real, so that waiting for the
  // page still works, and the faking comes before the page is drawn so that its intervals are the
  // fake ones.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], shouldAdvanceTime: true })
  // Registered at once, so the real clock also returns when an assertion fails.
  onTestFinished(() => void vi.useRealTimers())
  const { page, show } = await aClinic('chrome-app')
  const drugOrders = [drug('Cetirizine 10 mg Tablet', 5), drug('Albendazole 400 mg Tablet', 9)]
  await page.encounterService.create({ patientUuid: child.uuid, drugOrders })
  await show(<TreatmentData params={{ patientUuid: child.uuid }} />)
  const active = () => textsOf('tbody').filter(line => line.includes('DRUG_IS_ACTIVE_KEY'))
  expect(active()).toHaveLength(2)
  // Six days on, the course of 5 days is over and the one of 9 still runs. Setting the time fires
  // no interval by itself, so the next line lets a minute pass, inside `act` for React to redraw.
  // Nothing is shown anew in between: the same open page has to change.
  vi.setSystemTime(DateUtil.addDays(DateUtil.now(), 6))
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  expect(active()).toEqual([expect.stringContaining('Albendazole')])
})

it('marks a merged line by its last order, and a stopped one in words', async () => {
  const { server, show } = await aClinic('online')
  // The first of the two orders that continue each other has run out.
  const [latest] = server.hospital.encounters.of(longTerm.uuid)
  // From eleven days ago to one day ago makes the ten days of the order that gets these dates.
  const ranOut = {
    effectiveStartDate: new Date(Date.now() - 11 * 86_400_000),
    effectiveStopDate: new Date(Date.now() - 86_400_000),
  }
  // The order of 20 days starts at the moment when the one of 10 stops, so the two follow each
  // other without a gap. Orders with other durations keep their dates, as spreading `false` adds
  // nothing.
  const drugOrders = latest?.drugOrders?.map(order => ({
    ...order,
    ...(order.duration === 10 && ranOut),
    ...(order.duration === 20 && { effectiveStartDate: ranOut.effectiveStopDate }),
  }))
  if (latest) server.hospital.encounters.write({ ...latest, drugOrders })
  await show(<TreatmentData params={{ patientUuid: longTerm.uuid, numberOfVisits: 2 }} />)
  const lineOf = (name: string) => textsOf('tbody').filter(line => line.startsWith(name))
  // One line has to stand for both orders, with 10 + 20 = 30 days. It is active because the second
  // order still runs, although the first, which gives the line its texts, has ended.
  expect(lineOf('Amlodipine')).toEqual([
    expect.stringMatching(
      /DRUG_IS_ACTIVE_KEY 1 Tablet\(s\), Once a day, After meals - 30 Day\(s\) .* In place of enalapril/,
    ),
  ])
  expect(lineOf('Enalapril')).toEqual([expect.stringContaining(`- 90 Day(s) Stopped on ${daysAgo(5)}`)])
  expect(lineOf('Enalapril')[0]).not.toContain('DRUG_IS_ACTIVE_KEY')
})

it('tells on a device when and why a drug was stopped, also on the page of the visit that prescribed it', async () => {
  const { device, page, server, show } = await aClinic('chrome-app')
  const lineOf = async (name: string, params: object) => {
    await show(<TreatmentData params={{ patientUuid: longTerm.uuid, ...params }} />)
    return textsOf('tbody').find(line => line.startsWith(name))
  }
  // The two dates must follow each other directly, which also shows that no reason is printed
  // where none was given.
  expect(await lineOf('Enalapril', { numberOfVisits: 2 })).toContain(`Stopped on ${daysAgo(5)} ${daysAgo(35)}`)

  const [latest] = server.hospital.encounters.of(longTerm.uuid)
  const why = { orderReasonConcept: { name: 'Side effects' }, orderReasonText: 'Rash' }
  // Stopped two hours ago, the same offset that `daysAgo` uses, so the expected date is
  // `daysAgo(0)`.
  const stop = stopOf(latest?.drugOrders?.[0] ?? {}, { dateStopped: new Date(Date.now() - 7_200_000), ...why })
  // The way back to the server isn't kept: the stop has to show from what the device holds alone.
  device.loseServer()
  await page.encounterService.create({ patientUuid: longTerm.uuid, drugOrders: [stop] })
  // A visit that starts now is stored as well, while the assertion asks by its `uuid` for the
  // earlier visit that prescribed the drug.
  await device.store.insertVisitData(aVisit({ patient: longTerm, startDatetime: new Date().toISOString() }))
  expect(await lineOf('Metformin', { visitUuids: [latest?.visitUuid] })).toContain(
    `Stopped on ${daysAgo(0)} MEDICATION_DUE_TO_KEY (Side effects) ${daysAgo(5)}`,
  )
})

it("asks within an enrolment's dates for that enrolment's drugs alone", async () => {
  const { asked, page, show } = await aClinic('online')
  const control = <TreatmentData params={{ patientUuid: longTerm.uuid, showOtherActive: true }} />
  // The date of enrolment is there from the start but has no effect until the setting below is
  // made, which the first of the two queries proves.
  page.navigation.parameters = { dateEnrolled: '2026-01-05' }
  await show(control)
  const descriptor = page.appService.getAppDescriptor()
  descriptor?.setDefinition({ config: { program: { showDetailsWithinDateRange: true } } }, null)
  await show(control)
  // The same control asks twice. With the enrolment's dates in force, other active drugs are no
  // longer asked for, and effective orders alone are.
  expect(asked('/prescribedAndActive').map(({ query }) => query)).toMatchObject([
    { getOtherActive: ['true'], getEffectiveOrdersOnly: ['false'] },
    { getOtherActive: ['false'], getEffectiveOrdersOnly: ['true'], startDate: [expect.stringContaining('2026-01-05')] },
  ])
})

it("charts an admitted patient's drugs day by day, and is left out at an outpatient's visit", async () => {
  const { page, server, show } = await aClinic('online')
  const visitUuid = server.hospital.visits.of(inpatient.uuid)[0]?.uuid ?? ''
  const summary = (await page.visitService.getVisitSummary(visitUuid)).data as never
  const visitSummary = new VisitSummary(summary)
  const params = { patientUuid: inpatient.uuid, visitUuids: [visitUuid], showFlowSheet: true, showListView: false }
  const { text } = await show(<TreatmentData params={params} visitSummary={visitSummary} />)
  expect(text).toMatch(/TREATMENT_CHART_OF_VISIT_KEY$/)
  // `findIndex` counts from 0 and `nth-child` from 1, hence the `+ 1` below. Without an Ibuprofen
  // column the selector becomes `nth-child(0)`, which matches nothing, and the assertion fails.
  const ibuprofen = textsOf('thead th').findIndex(head => head.startsWith('Ibuprofen'))
  expect(textsOf(`tbody tr > :nth-child(${ibuprofen + 1})`).slice(0, 5)).toEqual(['✓', '✓', '■', '', ''])
  // The patient is still admitted here, but a chart belongs to one visit, so asking for two leaves
  // it out.
  const ofTwoVisits = { ...params, visitUuids: [], numberOfVisits: 2 }
  expect((await show(<TreatmentData params={ofTwoVisits} visitSummary={visitSummary} />)).text).not.toContain(
    'TREATMENT_CHART_OF_VISIT_KEY',
  )
  // Without admission details there is no chart, and as the list is switched off too, not even the
  // title "Ward" may remain.
  const ofOutpatient = new VisitSummary({ ...(summary as object), admissionDetails: null } as never)
  expect((await show(<TreatmentData title="Ward" params={params} visitSummary={ofOutpatient} />)).text).toBe('')
})

it('prints the drugs of order sets first, each order once, and no name that it does not know', async () => {
  const { server, show } = await aClinic('online')
  // The name serves as `uuid` too, so two orders of one name are the same order. The day must be a
  // single digit, as the date supplies the zero before it.
  const order = (name: string, day: number, more = {}) => ({
    uuid: name,
    drugNonCoded: name,
    effectiveStartDate: `2026-03-0${day}T09:00`,
    provider: { uuid: 'stranger' },
    ...more,
  })
  const visitDrugOrders = [
    order('Older', 2),
    order('Newer', 3),
    order('Of a set', 1, { orderGroup: { uuid: 'set' } }),
    order('Newer', 3),
  ]
  server.faults.add({ request: '*prescribedAndActive*', status: 200, body: { visitDrugOrders } })
  const { text } = await show(prescriptionOf(child), { printed: true })
  // The order of a set leads although it is the oldest. The others follow with the newest first,
  // and the repeated "Newer" is printed once.
  expect(textsOf('tbody th')).toEqual(['Of a set', 'Newer', 'Older'])
  // The text has to end with the date of the last drug: its provider has a `uuid` but no name, and
  // nothing may be printed in the name's place.
  expect(text).toMatch(
    /^PRESCRIPTION_NAME_KEY Sanu Bohara .* PRESCRIPTION_REGISTRATION_KEY ZAN100001 PRESCRIPTION_VILLAGE_KEY Rampur .* 02 Mar 26$/,
  )
})

it('says on the screen, but not on paper, that a prescription has no drugs', async () => {
  const { server, show } = await aClinic('online')
  server.faults.add({ request: '*prescribedAndActive*', status: 200, body: { visitDrugOrders: [] } })
  expect((await show(prescriptionOf(child))).text).toContain('NO_DRUGS_IN_LATEST_VISIT_KEY')
  // The text ends at the label because the visit's date is taken from the first order, and there
  // is none.
  expect((await show(prescriptionOf(child), { printed: true })).text).toMatch(/PRESCRIPTION_VISIT_DATE_KEY$/)
})

it("keeps its section's title above the heading that its settings give the list", async () => {
  const { show } = await aClinic('online')
  await show(<TreatmentData title="Treatments" params={{ patientUuid: longTerm.uuid, translationKey: 'Last visit' }} />)
  expect(textsOf('h2, h3').slice(0, 2)).toEqual(['Treatments', 'Last visit'])
})
