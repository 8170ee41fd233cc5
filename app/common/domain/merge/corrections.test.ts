import { afterEach, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import { createServer } from '../../../../sandbox/server'
import { conceptUuid } from '../../../../sandbox/server/hospital/dictionary'
import { withoutVoided } from '../../../../sandbox/server/hospital/records/findings'
import { aDevice, type TestDevice } from '../../../../tests/device/testDevice'
import type { DrugOrderRecord, EncounterDraft, EncounterTransaction, ObservationRecord } from '../../records/encounter'
import { DateUtil } from '../../util/dates/dateUtil'
import { generateUuid } from '../../util/uuid'
import { replacementOf, stopOf } from './drugs/drugOrderChanges'
import { withdrawalOf } from './testOrders'

const ENCOUNTERS = 'POST *zanvikencounter'
const server = createServer({ patients: 3 })
const patientUuid = server.hospital.population.uuidAt(0)
let device: TestDevice
/** Takes the place of the way to the server for the next post. */
let nextPost: ((pass: () => Promise<Response>) => Promise<Response>) | undefined

const fetch: typeof server.app.fetch = (request, connection) => {
  const pass = async () => server.app.fetch(request.clone(), connection)
  const carry = request.method === 'POST' ? nextPost : undefined
  if (carry) nextPost = undefined
  return carry ? carry(pass) : pass()
}
const aNewDevice = async () => {
  device = await (await aDevice({ server, network: { fetch } })).setUp()
}

beforeAll(aNewDevice, 60_000)
// What waits to be settled would be tried again in all later tests.
afterEach(async () => {
  nextPost = undefined
  server.faults.clear()
  if (!(await device.openPage().eventQueue.isEmpty())) await aNewDevice()
}, 60_000)

const push = () => device.openPage().offlinePush()
const download = () => device.openPage().offlineSyncInitialization(false)
const pushWith = (fault: object) => {
  server.faults.add({ request: ENCOUNTERS, times: 1, cut: true, ...fault })
  return push()
}

/** What may come between one save and the next, which it is given to carry out. */
const interruptions: Record<string, (save: () => Promise<unknown>) => Promise<unknown>> = {
  nothing: save => save(),
  'a push': save => push().then(save),
  'a push and a download': save => push().then(download).then(save),
  'a lost answer': save => pushWith({ afterStoring: true }).then(save),
  'a lost answer and another push': save => pushWith({ afterStoring: true }).then(push).then(save),
  'a post that never arrives': save => pushWith({}).then(save),
  'a post that the browser repeats': async save => {
    nextPost = pass => pass().then(pass)
    await push().then(save)
  },
  'a post that is still on its way': async save => {
    nextPost = pass => pass().finally(save)
    await push()
  },
}

/** A screen that stays open: it knows its encounter as the first save answered it. */
async function aScreen(first: Partial<EncounterDraft>) {
  const encounterUuid = generateUuid()
  const save = async (lists: Partial<EncounterDraft>) => {
    // A second passes between two saves, and the server takes an observation with another time for an edited one.
    device.time = DateUtil.addSeconds(device.time, 1)
    const draft = { patientUuid, encounterUuid, zanvikDiagnoses: [], orders: [], drugOrders: [], ...lists }
    return (await device.openPage().encounterService.create(structuredClone(draft))).data
  }
  server.journal.clear()
  const shown = await save(first)
  const onDevice = async () => (await device.store.getEncounterByEncounterUuid(encounterUuid))?.encounter
  /** The same on the device, and after a synchronisation there and at the server. */
  async function expectEverywhere<T>(read: (encounter: EncounterTransaction | undefined) => T, expected: T) {
    expect(read(await onDevice())).toEqual(expected)
    await push()
    expect([await push(), await device.openPage().eventQueue.isEmpty()]).toEqual(['succeeded', true])
    await download()
    expect([read(server.hospital.encounters.find(encounterUuid)), read(await onDevice())]).toEqual([expected, expected])
    expect(JSON.stringify(server.journal.sentTo('zanvikencounter'))).not.toMatch(
      /"replaces"|"shown"|localUuid|observationFates/,
    )
  }
  return { encounterUuid, shown, save, onDevice, expectEverywhere }
}

const dayAfter = (days: number) => DateUtil.addDays(DateUtil.getDate(new Date()), days).toISOString()
const courseOf =
  (drugNonCoded: string) =>
  (dose: number, firstDay = 0, duration = 3) => ({
    drugNonCoded,
    dosingInstructions: { dose, doseUnits: 'mg' },
    duration,
    durationUnits: 'Day(s)',
    ...(firstDay > 0 && {
      scheduledDate: dayAfter(firstDay),
      autoExpireDate: DateUtil.subtractSeconds(new Date(dayAfter(firstDay + duration)), 1),
    }),
  })
const stopped = (order: DrugOrderRecord) => stopOf(order, { dateStopped: new Date(), scheduledDate: new Date() })

function doses(encounter: EncounterTransaction | undefined) {
  const orders = encounter?.drugOrders ?? []
  const isReplaced = ({ uuid }: DrugOrderRecord) => uuid && orders.some(other => other.previousOrderUuid === uuid)
  const standing = orders.filter(order => order.action !== 'DISCONTINUE' && !isReplaced(order))
  return standing.map(({ dosingInstructions }) => dosingInstructions?.dose).sort()
}

type Prescribing = (course: ReturnType<typeof courseOf>) => DrugOrderRecord[][]
const prescriptions: [string, Prescribing, number[]][] = [
  ['a repeated save', course => [[course(1)], [course(1)]], [1]],
  ['a dose given again', course => [[course(1)], [course(2)]], [2]],
  [
    'a dose corrected twice',
    course => [[course(1)], ...[2, 3, 3].map(dose => [replacementOf(course(1), course(dose))])],
    [3],
  ],
  ['a start moved', course => [[course(1)], ...[2, 2].map(dose => [replacementOf(course(1), course(dose, 1))])], [2]],
  ['a withdrawal', course => [[course(1)], [stopped(course(1))], [stopped(course(1))]], []],
  ['a correction withdrawn', course => [[course(1)], [replacementOf(course(1), course(2))], [stopped(course(2))]], []],
  [
    'a new course in place of one withdrawn',
    course => [[course(1)], ...[2, 2].map(dose => [course(dose), stopped(course(1))])],
    [2],
  ],
  [
    'one step of a tapering dose corrected, and another withdrawn',
    course => {
      const steps = [course(8), course(4, 4)].map(step => ({ ...step, localUuid: generateUuid() }))
      const stop = { ...stopped(course(2, 8)), shown: steps.map(({ localUuid }) => localUuid) }
      return [steps, [course(2, 8)], [replacementOf(course(4, 4), course(5, 4)), stop]]
    },
    [5, 8],
  ],
  [
    'a tapering dose put off by one step',
    course => {
      const putOff = [replacementOf(course(4, 4), course(4, 7)), replacementOf(course(8, 1), course(8, 4))]
      return [[course(8, 1), course(4, 4)], putOff, putOff]
    },
    [4, 8],
  ],
]

const concept = (name: string) => ({ uuid: conceptUuid(name), name })
const entered = (name: string, value: unknown, ...groupMembers: ObservationRecord[]) => ({
  uuid: generateUuid(),
  concept: concept(name),
  value,
  groupMembers,
})
const textOf = ({ value, groupMembers }: ObservationRecord): string =>
  groupMembers?.length ? `(${groupMembers.map(textOf).sort()})` : String((value as { name?: string })?.name ?? value)
const values = (encounter: EncounterTransaction | undefined) =>
  withoutVoided(encounter?.observations ?? [])
    .map(textOf)
    .sort()

const findings: [string, () => ObservationRecord[][], string[]][] = [
  [
    'a value corrected twice',
    (pulse = entered('Pulse', 72)) => [72, '80', 90].map(value => [{ ...pulse, value }]),
    ['90'],
  ],
  [
    'a value corrected and cleared',
    (pulse = entered('Pulse', 72)) => [[pulse], [{ ...pulse, value: 80 }], [{ ...pulse, voided: true }]],
    [],
  ],
  [
    'a value cleared, entered again and corrected',
    (pulse = entered('Pulse', 72)) => [[pulse], [{ ...pulse, voided: true }], [pulse], [{ ...pulse, value: 80 }]],
    ['80'],
  ],
  [
    'several answers to one question',
    () => {
      const [fever, malaria, anaemia] = ['Fever', 'Malaria', 'Anaemia'].map(name => entered('Allergies', concept(name)))
      const saves = [
        [fever, malaria],
        [malaria, fever, anaemia],
        [fever, { ...malaria, voided: true }, anaemia],
      ]
      return saves as ObservationRecord[][]
    },
    ['Anaemia', 'Fever'],
  ],
  [
    'a value that was entered into a form which another window has emptied',
    () => {
      const [height, weight] = [entered('Height', 160), entered('Weight', 50)]
      const form = entered('Nutrition', null, height)
      const emptied = { ...form, voided: true, groupMembers: [{ ...height, voided: true }] }
      return [[form], [{ ...form, groupMembers: [weight] }], [emptied]]
    },
    ['(50)'],
  ],
  [
    'members of repeated groups',
    () => {
      const [one, two, height] = [entered('Pulse', 72), entered('Pulse', 72), entered('Height', 160)]
      const [first, second] = [entered('Vitals', null, one), entered('Vitals', null, two, height)]
      const corrected = (value: number, voided: boolean) => ({
        ...second,
        groupMembers: [
          { ...two, value },
          { ...height, voided },
        ],
      })
      return [
        [first, second],
        [second, first],
        [first, corrected(80, false)],
        [first, corrected(90, true)],
      ]
    },
    ['(72)', '(90)'],
  ],
]

describe.each(Object.entries(interruptions))('with %s between the saves of an open screen', (_, interrupt) => {
  async function saveAll([first = {}, ...later]: Partial<EncounterDraft>[]) {
    const screen = await aScreen(first)
    for (const lists of later) {
      await interrupt(() => screen.save(lists))
      // An interruption may have left nothing to be sent, and the next one needs a post.
      await screen.save({})
    }
    return screen
  }

  it.each(prescriptions)('%s stands once or not at all', async (_, saves, expected) => {
    const screen = await saveAll(saves(courseOf(generateUuid())).map(drugOrders => ({ drugOrders })))
    await screen.expectEverywhere(doses, expected)
  })

  it('a correction of what was withdrawn is refused', async () => {
    const course = courseOf(generateUuid())
    const screen = await saveAll([[course(1)], [stopped(course(1))]].map(drugOrders => ({ drugOrders })))
    const correct = () => screen.save({ drugOrders: [replacementOf(course(1), course(2))] })
    await interrupt(() => expect(correct()).rejects.toMatchObject({ reason: 'orderHasEnded' }))
    await screen.expectEverywhere(doses, [])
  })

  it.each(findings)('%s stands once or not at all', async (_, saves, expected) => {
    const screen = await saveAll(saves().map(observations => ({ observations })))
    await screen.expectEverywhere(values, expected)
  })

  it('the stop of an unsent revision stops the order of an earlier encounter', async () => {
    const course = courseOf(generateUuid())
    const earlier = await aScreen({ drugOrders: [course(1)] })
    await push()
    const revision = replacementOf((await earlier.onDevice())?.drugOrders?.[0] ?? {}, course(2))
    const saves = [revision, replacementOf(revision, course(3)), stopped(revision)]
    await (await saveAll(saves.map(order => ({ drugOrders: [order] })))).expectEverywhere(doses, [])
    expect(server.hospital.encounters.find(earlier.encounterUuid)?.drugOrders?.[0]?.dateStopped).toBeTruthy()
  })

  it('only a named withdrawal takes a test back, and a routine one is not revised', async () => {
    const [urea, haemoglobin, xRay] = ['Urea', 'Haemoglobin', 'X-Ray Chest'].map(name => ({ concept: concept(name) }))
    const saves = [
      [{ ...urea, urgency: 'STAT' }, haemoglobin, xRay],
      [],
      [{ ...haemoglobin, urgency: null }, xRay && withdrawalOf(xRay)],
    ]
    const screen = await saveAll(saves.map(orders => ({ orders }) as Partial<EncounterDraft>))
    const tests = (encounter: EncounterTransaction | undefined) =>
      encounter?.orders
        ?.filter(({ action, dateStopped }) => action !== 'DISCONTINUE' && !dateStopped)
        .map(({ action, concept, urgency }) => `${action ?? 'NEW'} ${concept.name} ${urgency ?? 'ROUTINE'}`)
    await screen.expectEverywhere(tests, ['NEW Urea STAT', 'NEW Haemoglobin ROUTINE'])
  })

  it.each([
    ['edited again', { comments: 'Since Monday' }, ['Tired: Since Monday']],
    ['taken back', { comments: 'Since Sunday', voided: true }, []],
  ])('a diagnosis whose comment was edited is %s', async (_, change, expected) => {
    const screen = await aScreen({ zanvikDiagnoses: [{ codedAnswer: {}, freeTextAnswer: 'Tired' }] })
    await push()
    const [shown] = (await screen.onDevice())?.zanvikDiagnoses ?? []
    const edit = (changes: object) =>
      screen.save({ zanvikDiagnoses: [{ ...shown, diagnosisDateTime: null, ...changes }] })
    await edit({ comments: 'Since Sunday' })
    await interrupt(() => edit(change))
    const diagnoses = (encounter: EncounterTransaction | undefined) =>
      encounter?.zanvikDiagnoses
        ?.filter(({ voided }) => !voided)
        .map(({ comments, freeTextAnswer }) => `${freeTextAnswer}: ${comments}`)
    await screen.expectEverywhere(diagnoses, expected)
  })

  it('a disposition that is cancelled does not stand', async () => {
    const additionalObs = [{ concept: concept('Disposition Note'), value: 'Ward 7', uuid: generateUuid() }]
    const disposition = { code: 'ADMIT', additionalObs }
    const screen = await aScreen({ disposition })
    await interrupt(() => screen.save({ disposition: { ...disposition, voided: true } }))
    const codeOf = (each: EncounterTransaction | undefined) => !each?.disposition?.voided && each?.disposition?.code
    await screen.expectEverywhere(each => codeOf(each) || 'none', 'none')
  })

  it('the note of a disposition corrected twice stands once, also with another choice, beside what else goes with it', async () => {
    const noted = (value: string, uuid?: string, code = 'ADMIT') => ({
      disposition: { code, additionalObs: [{ concept: concept('Disposition Note'), value, uuid }] },
    })
    const { disposition } = noted('Ward 7')
    const bed = { concept: concept('Advice Given'), value: 'Bed 3', uuid: undefined }
    const screen = await aScreen({
      disposition: { ...disposition, additionalObs: [...disposition.additionalObs, bed] },
    })
    await push()
    const uuid = (await screen.onDevice())?.disposition?.additionalObs?.[0]?.uuid
    await screen.save(noted('Ward 8', uuid))
    await interrupt(() => screen.save(noted('Ward 9', uuid)))
    await push()
    await screen.save(noted('Ward 9', uuid, 'TRANSFER'))
    const read = (encounter: EncounterTransaction | undefined) =>
      withoutVoided(encounter?.disposition?.additionalObs ?? []).map(({ value }) => value)
    await screen.expectEverywhere(each => read(each).filter(value => value !== bed.value), ['Ward 9'])
    expect(read(server.hospital.encounters.find(screen.encounterUuid))).toEqual(['Bed 3', 'Ward 9'])
  })
})

describe.each([
  { place: 'alone', isMember: false },
  { place: 'in a form', isMember: true },
])('a value $place that a colleague has corrected at the server', ({ isMember }) => {
  it.each([
    { value: 72, isDownloaded: true, expected: ['80'] },
    { value: '72.0', isDownloaded: true, expected: ['80'] },
    { value: 72, isDownloaded: false, expected: ['80'] },
    { value: 90, isDownloaded: true, expected: ['80', '90'] },
    { value: 90, isDownloaded: false, expected: ['80', '90'] },
  ])('is joined only by a new one: $value, downloaded: $isDownloaded', async ({ value, isDownloaded, expected }) => {
    const pulse = entered('Pulse', 72)
    const form = entered('Vitals', null, pulse)
    const holding = (member: ObservationRecord) => [isMember ? { ...form, groupMembers: [member] } : member]
    const screen = await aScreen({ observations: holding(pulse) })
    await push()
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    const corrected = { ...screen.shown, observations: holding({ ...pulse, value: 80 }) }
    if (colleague) server.hospital.saveEncounter(corrected, colleague)
    if (isDownloaded) await download()
    await screen.save({ observations: holding({ ...pulse, value }) })
    await push()
    await screen.expectEverywhere(values, isMember ? [`(${expected})`] : expected)
  })
})

describe('a group of which a colleague has changed one value at the server', () => {
  type Members = Record<'height' | 'weight', ObservationRecord>
  it.each<[string, (members: Members) => ObservationRecord[], string[]]>([
    ['takes in a new value', () => [entered('Upper Arm Circumference', 20)], ['(165,20,50)']],
    ['takes in another value', ({ weight }) => [{ ...weight, value: 55 }], ['(165,55)']],
    ['loses what is cleared', ({ weight }) => [{ ...weight, voided: true }], ['(165)']],
    [
      'keeps that value when it is emptied',
      each => Object.values(each).map(old => ({ ...old, voided: true })),
      ['(165)'],
    ],
    [
      'is joined only by another correction of the same value',
      ({ height }) => [{ ...height, value: 170 }],
      ['(165,170,50)'],
    ],
    ['stays as it is beside a new finding', () => [], ['(165,50)', '72']],
  ])('%s', async (_, change, expected) => {
    const [height, weight] = [entered('Height', 160), entered('Weight', 50)]
    const form = entered('Nutrition', null, height, weight)
    const screen = await aScreen({ observations: [form] })
    await push()
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    const sameMoment = DateUtil.addSeconds(device.time, 1).toISOString()
    const corrected = { ...form, observationDateTime: sameMoment, groupMembers: [{ ...height, value: 165 }] }
    if (colleague) server.hospital.saveEncounter({ ...screen.shown, observations: [corrected] }, colleague)
    const groupMembers = change({ height, weight })
    const changed = { ...form, voided: groupMembers.length === 2, groupMembers }
    await screen.save({ observations: groupMembers.length ? [changed] : [entered('Pulse', 72)] })
    await push()
    await screen.expectEverywhere(values, expected)
  })
})

it.each([
  ['entered', { isNew: true, expected: ['(160,55)'] }],
  ['corrected', { isNew: false, expected: ['(55)'] }],
])(
  'a value that was %s does not come back, after a lost answer, beside the correction of a colleague',
  async (_, { isNew, expected }) => {
    const first = entered('Height', 160)
    const form = entered('Nutrition', null, first)
    const screen = await aScreen({ observations: [form] })
    await push()
    const next = isNew ? entered('Weight', 50) : { ...first, value: 50 }
    await screen.save({ observations: [{ ...form, groupMembers: [next] }] })
    await pushWith({ afterStoring: true })
    const stored = server.hospital.encounters.find(screen.encounterUuid) as EncounterTransaction
    const corrected = withoutVoided(stored.observations ?? []).map(each => ({
      ...each,
      groupMembers: each.groupMembers?.map(member => (member.value === 50 ? { ...member, value: 55 } : member)),
    }))
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    if (colleague) server.hospital.saveEncounter({ ...stored, observations: corrected }, colleague)
    await push()
    await screen.expectEverywhere(values, expected)
  },
)

it('a correction beside that of a colleague stays when its answer is lost, and she corrects hers again', async () => {
  const height = entered('Height', 160)
  const form = entered('Nutrition', null, height)
  const screen = await aScreen({ observations: [form] })
  await push()
  const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
  const correct = (value: number, changes: Partial<ObservationRecord> = {}) => {
    const stored = server.hospital.encounters.find(screen.encounterUuid) as EncounterTransaction
    const observations = withoutVoided(stored.observations ?? []).map(each => ({
      ...each,
      ...changes,
      groupMembers: each.groupMembers?.map(member => ({ ...member, value })),
    }))
    if (colleague) server.hospital.saveEncounter({ ...stored, observations }, colleague)
  }
  correct(165)
  await screen.save({ observations: [{ ...form, groupMembers: [{ ...height, value: 170 }] }] })
  await pushWith({ afterStoring: true })
  correct(166, { observationDateTime: dayAfter(1) })
  await push()
  await screen.expectEverywhere(values, ['(166,170)'])
})

it.each<[string, { readonly isCorrection?: boolean; readonly wasEmpty?: boolean }]>([
  ['added to it', {}],
  ['corrected in it', { isCorrection: true }],
  ['entered in it after both had emptied it', { wasEmpty: true }],
])('a form that is emptied keeps what a colleague has %s at the server', async (_, { isCorrection, wasEmpty }) => {
  const height = entered('Height', 160)
  const form = entered('Nutrition', null, height)
  const screen = await aScreen({ observations: [form] })
  await push()
  const hers = isCorrection ? { ...height, value: 50 } : entered('Weight', 50)
  const stored = server.hospital.encounters.find(screen.encounterUuid) as EncounterTransaction
  const added = stored.observations?.map(each => ({
    ...each,
    groupMembers: [hers, ...(wasEmpty ? [{ ...height, voided: true }] : [])],
  }))
  const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
  if (colleague) server.hospital.saveEncounter({ ...stored, observations: added }, colleague)
  const groupMembers = wasEmpty ? [] : [{ ...height, voided: true }]
  await screen.save({ observations: [{ ...form, voided: true, groupMembers }] })
  await push()
  await screen.expectEverywhere(values, ['(50)'])
})

it('a form whose values are cleared one after the other is empty', async () => {
  const [height, weight] = [entered('Height', 160), entered('Weight', 50)]
  const form = entered('Nutrition', null, height, weight)
  const screen = await aScreen({ observations: [form] })
  await push()
  await screen.save({ observations: [{ ...form, groupMembers: [{ ...height, voided: true }] }] })
  await screen.save({ observations: [{ ...form, voided: true, groupMembers: [{ ...weight, voided: true }] }] })
  await screen.expectEverywhere(values, [])
})

it('of two corrections of a value with its mark, the one that is corrected again is the one that was meant', async () => {
  const [pulse, mark] = [entered('Pulse', 110), entered('Pulse Abnormal', true)]
  const field = entered('Pulse Data', null, pulse, mark)
  const screen = await aScreen({ observations: [field] })
  await push()
  const corrected = (value: number) => ({ ...field, groupMembers: [{ ...pulse, value }, mark] })
  const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
  if (colleague) server.hospital.saveEncounter({ ...screen.shown, observations: [corrected(120)] }, colleague)
  await screen.save({ observations: [corrected(105)] })
  await push()
  await push()
  const hers = (await screen.onDevice())?.observations?.find(each => textOf(each) === '(120,true)')
  const groupMembers = hers?.groupMembers?.map(each => (each.value === 120 ? { ...each, value: 121 } : each))
  await screen.save({ observations: [{ ...hers, groupMembers } as ObservationRecord] })
  await screen.expectEverywhere(values, ['(105,true)', '(121,true)'])
})

describe.each([
  ['the value alone', false],
  ['the whole field', true],
])('a value with its mark, of which a colleague has corrected %s at the server', (_, isWhole) => {
  it.each<[string, (number | undefined)[], string[]]>([
    ['stands beside another correction', [40], ['(120,true)', '(40,true)']],
    ['stands beside the last correction of two windows', [40, 41], ['(120,true)', '(41,true)']],
    ['stays when it is cleared', [undefined], ['(120,true)']],
  ])('%s', async (_, corrections, expected) => {
    const [pulse, mark] = [entered('Pulse', 72), entered('Pulse Abnormal', false)]
    const field = { ...entered('Pulse Data', null, pulse, mark) }
    const screen = await aScreen({ observations: [field] })
    await push()
    const withValue = (value: number | undefined) => {
      const groupMembers = [
        { ...pulse, value, voided: !value },
        { ...mark, value: true, voided: !value },
      ]
      return { ...field, voided: !value, groupMembers }
    }
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    const hers = { ...withValue(120), ...(isWhole && { observationDateTime: dayAfter(1) }) }
    if (colleague) server.hospital.saveEncounter({ ...screen.shown, observations: [hers] }, colleague)
    for (const value of corrections) {
      await screen.save({ observations: [withValue(value)] })
      await push()
      await push()
    }
    await screen.expectEverywhere(values, expected)
  })
})

it.each([{ comment: 'At rest' }, { interpretation: 'ABNORMAL' }])(
  'what a colleague has noted of a value stays when its neighbour is corrected: %j',
  async mark => {
    const pulse = { ...entered('Pulse Data', null, entered('Pulse', 72)), comment: null, interpretation: null }
    const height = entered('Height', 160)
    const form = entered('Vitals', null, pulse, height)
    const screen = await aScreen({ observations: [form] })
    await push()
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    const noted = { ...form, observationDateTime: dayAfter(1), groupMembers: [{ ...pulse, ...mark }] }
    if (colleague) server.hospital.saveEncounter({ ...screen.shown, observations: [noted] }, colleague)
    await screen.save({ observations: [{ ...form, groupMembers: [{ ...height, value: 165 }] }] })
    await push()
    const shown = (encounter: EncounterTransaction | undefined) =>
      withoutVoided(encounter?.observations ?? []).flatMap(({ groupMembers = [] }) =>
        groupMembers
          .map(each => [textOf(each), each.comment || (each.groupMembers?.length && each.interpretation) || ''])
          .sort(),
      )
    await screen.expectEverywhere(shown, [
      ['(72)', Object.values(mark)[0]],
      ['165', ''],
    ])
  },
)

it.each([
  ['a time without its seconds', '2026-12-01T10:11:12', '2026-12-02T10:11:12', (text: string) => text.slice(0, 16)],
  ['another text', '< 5', '> 5', (text: string) => text.replace('<', '&lt;').replace('>', '&gt;')],
])('a value of which the server makes %s is corrected and stands once', async (_, first, second, write) => {
  const { hospital } = server
  const save = hospital.saveEncounter.bind(hospital)
  const written = (observation: ObservationRecord): ObservationRecord => ({
    ...observation,
    value: typeof observation.value === 'string' ? write(observation.value) : observation.value,
    groupMembers: observation.groupMembers?.map(written),
  })
  const spy = vi.spyOn(hospital, 'saveEncounter')
  onTestFinished(() => spy.mockRestore())
  spy.mockImplementation((sent, user) => save({ ...sent, observations: sent.observations?.map(written) }, user))
  const [alone, member] = [entered('Advice Given', first), entered('Advice Given', first)]
  const form = entered('Vitals', null, member)
  const screen = await aScreen({ observations: [alone, form] })
  for (const value of [second, first, second]) {
    await push()
    await screen.save({
      observations: [
        { ...alone, value },
        { ...form, groupMembers: [{ ...member, value }] },
      ],
    })
  }
  await push()
  await screen.expectEverywhere(values, [`(${write(second)})`, write(second)].sort())
  expect(server.journal.sentTo('zanvikencounter')).toHaveLength(4)
})

it('refuses a save into the encounter of another patient, and a course that overlaps one of another day', async () => {
  const course = courseOf('Tea')
  const screen = await aScreen({ drugOrders: [course(1)] })
  const other = { patientUuid: server.hospital.population.uuidAt(1), observations: [entered('Pulse', 72)] }
  await expect(screen.save(other)).rejects.toMatchObject({ reason: 'anotherPatient' })
  await expect(screen.save({ drugOrders: [course(2, 2)] })).rejects.toMatchObject({ reason: 'overlappingDrugOrders' })
  await screen.expectEverywhere(each => [each?.patientUuid, doses(each), values(each)], [patientUuid, [1], []])
})
