import { describe, expect, it } from 'vitest'
import type {
  DiagnosisRecord,
  DrugOrderRecord,
  EncounterTransaction,
  ObservationRecord,
  TestOrderRecord,
} from '../records/encounter'
import { anEncounter, anObservation } from '../records/testRecords'
import { mergeDownload, mergeSavedEncounter, mergeServerAnswer, unsentPart } from './encounterMerge'
import { withdrawalOf } from './merge/testOrders'

const encounterUuid = 'e1'
const test = (uuid: string, commentToFulfiller?: string): TestOrderRecord => ({ concept: { uuid }, commentToFulfiller })
const drug = (uuid: string): DrugOrderRecord => ({
  drug: { uuid },
  dosingInstructions: { dose: 1 },
  orderType: 'Drug Order',
})
const diagnosis = (uuid: string, certainty = 'PRESUMED'): DiagnosisRecord => ({
  codedAnswer: { uuid },
  certainty,
  existingObs: null,
  diagnosisDateTime: null,
})
const consultation = (changes: Partial<EncounterTransaction> = {}) => stored(anEncounter({ encounterUuid, ...changes }))
const registrationVisit = (observations: readonly ObservationRecord[]) => {
  const { zanvikDiagnoses: _, ...record } = anEncounter({ encounterUuid, observations, extensions: {} })
  return stored(record as EncounterTransaction)
}
const stored = <T>(record: T): T => JSON.parse(JSON.stringify(record))
const saveOver = (known: EncounterTransaction | undefined, ...saves: EncounterTransaction[]) =>
  saves.reduce((old, next) => stored(mergeSavedEncounter(old, next)), known)
const saveAll = (...saves: EncounterTransaction[]) => saveOver(undefined, ...saves)

/** The server's side of an encounter: it refuses a second order of a test, and the end of an order that has ended. */
class Hospital {
  private readonly observations = new Map<string, ObservationRecord>()
  private orders: TestOrderRecord[] = []
  private drugOrders: DrugOrderRecord[] = []
  private diagnoses: DiagnosisRecord[] = []
  private last = 0

  post(record: EncounterTransaction): EncounterTransaction {
    for (const observation of record.observations ?? []) this.observations.set(String(observation.uuid), observation)
    for (const order of record.orders ?? []) this.take(order)
    this.drugOrders.push(...(record.drugOrders ?? []).map(order => ({ ...order, uuid: this.next('drug') })))
    for (const entry of record.zanvikDiagnoses ?? []) {
      const existingObs = entry.existingObs ?? this.next('diagnosis')
      this.diagnoses = [
        ...this.diagnoses.filter(old => old.existingObs !== existingObs),
        { ...entry, existingObs, diagnosisDateTime: '2026-12-25T10:00:00.000+0000' },
      ]
    }
    return this.answer(record)
  }

  answer(record: EncounterTransaction): EncounterTransaction {
    const { orders, drugOrders } = this
    const observations = [...this.observations.values()].filter(({ voided }) => !voided)
    return stored({ ...record, visitUuid: 'v1', observations, orders, drugOrders, zanvikDiagnoses: this.diagnoses })
  }

  private next = (kind: string) => `${kind}-${++this.last}`

  private take(order: TestOrderRecord) {
    const standing = this.orders.find(
      ({ concept, dateStopped, action }) =>
        concept.uuid === order.concept.uuid && !dateStopped && action !== 'DISCONTINUE',
    )
    if (order.previousOrderUuid ? standing?.uuid !== order.previousOrderUuid : standing)
      throw new Error(`Refused: ${JSON.stringify(order)}`)
    this.orders = this.orders.map(old => (old === standing ? { ...old, dateStopped: '2026-12-25' } : old))
    this.orders.push({ action: 'NEW', ...order, uuid: this.next('order') })
  }
}

/** What a clinician would read off the record. */
const summary = (record: EncounterTransaction | undefined) => ({
  observations: record?.observations
    ?.filter(({ voided }) => !voided)
    .map(({ concept, value }) => `${concept.name} ${value}`),
  diagnoses: record?.zanvikDiagnoses?.map(({ codedAnswer, certainty }) => `${codedAnswer?.uuid} ${certainty}`),
  tests: record?.orders
    ?.filter(({ dateStopped, action }) => !dateStopped && action !== 'DISCONTINUE')
    .map(({ concept, commentToFulfiller }) => [concept.uuid, commentToFulfiller].filter(Boolean).join(': ')),
  drugs: record?.drugOrders?.map(({ drug: ordered }) => ordered?.uuid),
})

describe('saves before one push', () => {
  it('sends one encounter with everything that two consultations and a registration visit recorded', () => {
    const pulse = anObservation('Pulse', 72)
    const record = saveAll(
      consultation({
        observations: [pulse],
        zanvikDiagnoses: [diagnosis('malaria')],
        orders: [test('smear')],
        drugOrders: [drug('quinine')],
        disposition: { code: 'ADMIT' },
      }),
      consultation({
        observations: [{ ...pulse, value: 80 }],
        zanvikDiagnoses: [diagnosis('anaemia')],
        orders: [test('smear'), test('haemoglobin', 'fasting')],
        drugOrders: [drug('iron')],
      }),
      registrationVisit([anObservation('Height', 160)]),
    )
    expect(summary(new Hospital().post(unsentPart(record as EncounterTransaction)))).toEqual({
      observations: ['Pulse 80', 'Height 160'],
      diagnoses: ['malaria PRESUMED', 'anaemia PRESUMED'],
      tests: ['smear', 'haemoglobin: fasting'],
      drugs: ['quinine', 'iron'],
    })
    expect(record?.disposition).toEqual({ code: 'ADMIT' })
  })

  it('takes a test back only when a save names its withdrawal', () => {
    const first = consultation({ orders: [test('smear'), test('haemoglobin')] })
    expect(summary(saveAll(first, registrationVisit([]), consultation())).tests).toEqual(['smear', 'haemoglobin'])
    const withdrawal = consultation({ orders: [withdrawalOf(test('smear'))] })
    expect([saveAll(first, withdrawal)?.orders, saveAll(withdrawal)?.orders]).toEqual([[test('haemoglobin')], []])
  })

  it('withdraws a test that the server has, though the encounter has left the device since it was loaded', () => {
    const loaded = ['smear', 'glucose'].map(name => ({ ...test(name), uuid: `order of ${name}` }))
    const record = saveAll(consultation({ orders: [...loaded, withdrawalOf(test('smear'))] })) as EncounterTransaction
    expect(summary(record).tests).toEqual(['glucose'])
    expect(unsentPart(record).orders).toMatchObject([{ action: 'DISCONTINUE', previousOrderUuid: 'order of smear' }])
  })

  it.each([undefined, null])(
    'keeps observations apart that have %s for an identifier, also in a group that has ended',
    uuid => {
      const value = (concept: string) => ({ ...anObservation(concept, 1), uuid }) as ObservationRecord
      const group = { ...anObservation('Vitals', null), groupMembers: [value('Pulse'), value('Height')] }
      const ended = consultation({ observations: [{ ...group, groupMembers: [], voided: true }] })
      const { observations = [] } = mergeSavedEncounter(
        ended,
        consultation({ observations: [group, value('Weight'), value('Temperature')] }),
      )
      expect(observations.filter(({ voided }) => !voided).map(each => each.groupMembers?.length || each.value)).toEqual(
        [2, 1, 1],
      )
    },
  )

  it('sends nothing of a diagnosis that was taken back before', () => {
    const saves = [false, true].map(voided => consultation({ zanvikDiagnoses: [{ ...diagnosis('malaria'), voided }] }))
    expect(saveAll(...saves)?.zanvikDiagnoses).toEqual([])
  })

  it('keeps a voided observation voided, and the members of a group that a later save does not name', () => {
    const [pulse, height, weight] = [
      anObservation('Pulse', 72),
      anObservation('Height', 160),
      anObservation('Weight', 55),
    ]
    const group = anObservation('Vitals', null, { groupMembers: [pulse, height] })
    const note = anObservation('Note', 'Cough')
    const record = saveAll(
      consultation({ observations: [group, note] }),
      consultation({
        observations: [
          { ...group, groupMembers: [{ ...pulse, voided: true }, weight] },
          { ...note, voided: true },
        ],
      }),
      registrationVisit([]),
    )
    const read = ({ concept, voided }: ObservationRecord) => `${concept.name}${voided ? ' voided' : ''}`
    expect(record?.observations?.map(read)).toEqual(['Vitals', 'Note voided'])
    expect(record?.observations?.[0]?.groupMembers?.map(read)).toEqual(['Pulse voided', 'Height', 'Weight'])
  })

  it('takes a group back with the last of its members, though two windows have cleared one each', () => {
    const members = [anObservation('Pulse', 72), anObservation('Height', 160)]
    const group = anObservation('Vitals', null, { groupMembers: members })
    const clearings = members.map(each =>
      consultation({ observations: [{ ...group, groupMembers: [{ ...each, voided: true }] }] }),
    )
    const voidedAfter = (...saves: EncounterTransaction[]) =>
      Boolean(saveAll(consultation({ observations: [group] }), ...saves)?.observations?.[0]?.voided)
    expect([voidedAfter(...clearings.slice(1)), voidedAfter(...clearings)]).toEqual([false, true])
  })

  it('keeps a test urgent until a save says otherwise', () => {
    const urgent = consultation({ orders: [{ ...test('smear'), urgency: 'STAT' }] })
    const urgencyAfter = (order: TestOrderRecord) =>
      saveAll(urgent, consultation({ orders: [order] }))?.orders?.map(({ urgency }) => urgency)
    expect(urgencyAfter(test('smear', 'thick film'))).toEqual(['STAT'])
    expect(urgencyAfter({ ...test('smear'), urgency: null })).toEqual([null])
  })

  it('records nothing twice when a save is repeated', () => {
    const save = consultation({
      observations: [anObservation('Pulse', 72)],
      zanvikDiagnoses: [diagnosis('malaria')],
      orders: [test('smear')],
      drugOrders: [drug('quinine')],
      extensions: { mdrtbSpecimen: [{ identifier: 'sputum 1' }] },
    })
    expect(saveAll(save, save)).toMatchObject(save)
  })

  it('keeps what only the stored encounter knows, such as its visit and program', () => {
    const record = saveAll(
      consultation({ visitUuid: 'v1', encounterTypeUuid: 't1', context: { patientProgramUuid: 'p1' } }),
      registrationVisit([]),
    )
    expect(record).toMatchObject({ visitUuid: 'v1', encounterTypeUuid: null, context: { patientProgramUuid: 'p1' } })
  })
})

describe('saves after the server has answered', () => {
  const answered = (hospital: Hospital) =>
    hospital.post(
      consultation({ orders: [test('smear')], drugOrders: [drug('quinine')], zanvikDiagnoses: [diagnosis('malaria')] }),
    )

  it('sends no order or diagnosis a second time', () => {
    const record = saveOver(
      answered(new Hospital()),
      consultation({ drugOrders: [drug('iron')] }),
    ) as EncounterTransaction
    expect(unsentPart(record)).toMatchObject({ orders: [], zanvikDiagnoses: [], drugOrders: [drug('iron')] })
    expect(summary(record)).toMatchObject({
      tests: ['smear'],
      diagnoses: ['malaria PRESUMED'],
      drugs: ['quinine', 'iron'],
    })
  })

  it.each([
    ['the same test from a screen that was opened before the answer', [test('smear')], ['smear']],
    ['a new note on it', [test('smear', 'urgent')], ['smear: urgent']],
    ['its withdrawal', [{ ...test('smear'), action: 'DISCONTINUE', previousOrderUuid: 'order-1' }], []],
  ] as const)('sends %s so that the server takes it', (_, orders, expected) => {
    const hospital = new Hospital()
    const record = saveOver(
      answered(hospital),
      consultation({ orders }),
      consultation({ orders: orders.filter(order => !('action' in order)) }),
    )
    expect(summary(record).tests).toEqual(expected)
    expect(summary(hospital.post(unsentPart(record as EncounterTransaction))).tests).toEqual(expected)
  })

  const change = (action: 'REVISE' | 'DISCONTINUE', previousOrderUuid?: string) => ({
    ...test('smear', 'thick film'),
    action,
    previousOrderUuid,
  })
  const atServer = { ...test('smear'), uuid: 'order-1', urgency: 'ROUTINE' }
  const stopped = { ...atServer, dateStopped: '2026-12-25' }
  const stop = change('DISCONTINUE', 'order-1')

  it.each<[string, TestOrderRecord[][], string[]]>([
    ['stop what somebody else has stopped', [[stopped], [stop]], []],
    ['revise what somebody else has stopped', [[stopped], [change('REVISE', 'order-1')]], []],
    ['stop a test twice', [[atServer], [stop], [stop]], ['DISCONTINUE order-1']],
    [
      'stop a test twice that was ordered again in between',
      [[atServer], [stop], [test('smear')], [stop]],
      ['DISCONTINUE order-1'],
    ],
    ['stop a test that it never had', [[test('smear')], [change('DISCONTINUE')]], []],
    ['stop a test without saying which order that is', [[atServer], [change('DISCONTINUE')]], ['DISCONTINUE order-1']],
    ['revise a test that is named again as it was', [[atServer], [test('smear')]], []],
  ])('never asks the server to %s', (_, saves, sent) => {
    const [known, ...later] = saves.map(orders => consultation({ orders }))
    const record = saveOver(known, ...later) as EncounterTransaction
    expect(unsentPart(record).orders?.map(({ action, previousOrderUuid }) => `${action} ${previousOrderUuid}`)).toEqual(
      sent,
    )
  })

  it('changes the diagnosis that the server has when it is entered again', () => {
    const hospital = new Hospital()
    const record = saveOver(
      answered(hospital),
      consultation({ zanvikDiagnoses: [diagnosis('malaria', 'CONFIRMED')] }),
    ) as EncounterTransaction
    expect(summary(hospital.post(unsentPart(record))).diagnoses).toEqual(['malaria CONFIRMED'])
  })

  it.each([
    ['changed', false, ['malaria RULED_OUT']],
    ['taken back', true, ['malaria CONFIRMED']],
  ])('has a diagnosis once that was entered anew, and is %s where the old one still shows', (_, voided, expected) => {
    const first = answered(new Hospital())
    const [shown] = first.zanvikDiagnoses ?? []
    const enteredAnew = [{ ...shown, voided: true }, diagnosis('malaria', 'CONFIRMED')]
    const changed = [{ ...shown, certainty: 'RULED_OUT', voided, diagnosisDateTime: null }]
    const saves = [enteredAnew, changed].map(zanvikDiagnoses => consultation({ zanvikDiagnoses }))
    const record = saveOver(first, ...saves) as EncounterTransaction
    const standing = unsentPart(record).zanvikDiagnoses?.filter(each => !each.voided)
    expect(summary({ ...record, zanvikDiagnoses: standing }).diagnoses).toEqual(expected)
  })
})

it.each([
  ['the copy that a colleague has made of it', ['first', 'copy'], ['copy']],
  ['the present one, also after a late download of the old one', ['first', 'copy', 'first', 'copy'], ['copy']],
  ['the old one, where that is what the device has', ['first', 'copy', 'first'], ['first']],
  ['nothing, once a colleague has deleted the copy', ['first', 'copy', 'first', ''], []],
])('the deletion of a diagnosis on a screen that shows the first one takes back %s', (_, downloads, expected) => {
  const withDiagnosis = (existingObs: string) =>
    consultation({
      zanvikDiagnoses: existingObs ? [{ ...diagnosis('malaria'), existingObs, diagnosisDateTime: 1 }] : [],
    })
  const [shown] = withDiagnosis('first').zanvikDiagnoses ?? []
  const known = downloads
    .map(withDiagnosis)
    .reduce<EncounterTransaction | undefined>((old, next) => stored(mergeDownload(old, next)), undefined)
  const deleted = consultation({ zanvikDiagnoses: [{ ...shown, voided: true, diagnosisDateTime: null }] })
  const { zanvikDiagnoses = [] } = saveOver(known, deleted) as EncounterTransaction
  const isKnown = ({ existingObs }: DiagnosisRecord) =>
    known?.zanvikDiagnoses?.some(each => each.existingObs === existingObs)
  expect(zanvikDiagnoses.filter(isKnown)).toMatchObject(expected.map(existingObs => ({ existingObs, voided: true })))
})

describe('an answer that arrives after a further save', () => {
  /**
   * Saves `before`, posts it, saves `after` while the post is on its way, takes the answer in and posts what is left.
   */
  function overtaken(before: Partial<EncounterTransaction>, after: Partial<EncounterTransaction>) {
    const hospital = new Hospital()
    const read = saveAll(consultation(before)) as EncounterTransaction
    const answer = hospital.post(unsentPart(read))
    const current = stored(mergeServerAnswer(saveOver(read, consultation(after)) as EncounterTransaction, read, answer))
    return { current: summary(current), server: summary(hospital.post(unsentPart(current))), left: unsentPart(current) }
  }

  it.each([
    [
      'further prescriptions',
      { drugOrders: [drug('quinine')] },
      { drugOrders: [drug('iron')] },
      { drugs: ['quinine', 'iron'] },
    ],
    [
      'a changed test order',
      { orders: [test('smear')] },
      { orders: [test('smear', 'thick film')] },
      { tests: ['smear: thick film'] },
    ],
    [
      'a withdrawn test order',
      { orders: [test('smear'), test('glucose')] },
      { orders: [withdrawalOf(test('smear'))] },
      { tests: ['glucose'] },
    ],
    [
      'a changed diagnosis',
      { zanvikDiagnoses: [diagnosis('malaria')] },
      { zanvikDiagnoses: [diagnosis('malaria', 'CONFIRMED')] },
      { diagnoses: ['malaria CONFIRMED'] },
    ],
  ])('keeps and sends %s once', (_, before, after, expected) => {
    const { current, server } = overtaken(before, after)
    expect(current).toMatchObject(expected)
    expect(server).toMatchObject(expected)
  })

  it('keeps changed and voided observations', () => {
    const [pulse, note] = [anObservation('Pulse', 72), anObservation('Note', 'Cough')]
    const { current, server } = overtaken(
      { observations: [pulse, note] },
      {
        observations: [
          { ...pulse, value: 90 },
          { ...note, voided: true },
        ],
      },
    )
    expect([current.observations, server.observations]).toEqual([['Pulse 90'], ['Pulse 90']])
  })

  it('leaves an edited diagnosis alone that another window has only carried along', () => {
    const hospital = new Hospital()
    const known = hospital.post(consultation({ zanvikDiagnoses: [diagnosis('malaria')] }))
    const edited = known.zanvikDiagnoses?.map(each => ({ ...each, certainty: 'CONFIRMED', diagnosisDateTime: null }))
    const read = saveOver(known, consultation({ zanvikDiagnoses: edited })) as EncounterTransaction
    const answer = hospital.post(unsentPart(read))
    const current = saveOver(read, consultation({ zanvikDiagnoses: known.zanvikDiagnoses })) as EncounterTransaction
    expect(unsentPart(mergeServerAnswer(current, read, answer)).zanvikDiagnoses).toEqual([])
  })

  it('takes back a diagnosis that was entered anew after its deletion, and removed during the post of both', () => {
    const hospital = new Hospital()
    const known = hospital.post(consultation({ zanvikDiagnoses: [diagnosis('malaria')] }))
    const deleted = known.zanvikDiagnoses?.map(each => ({ ...each, voided: true, diagnosisDateTime: null }))
    const saves = [deleted, [diagnosis('malaria')], [{ ...diagnosis('malaria'), voided: true }]]
    const [first, anew, last] = saves.map(zanvikDiagnoses => consultation({ zanvikDiagnoses })) as [
      EncounterTransaction,
      EncounterTransaction,
      EncounterTransaction,
    ]
    const posted = saveOver(known, first, anew) as EncounterTransaction
    const answer = hospital.post(unsentPart(posted))
    const current = mergeServerAnswer(saveOver(posted, last) as EncounterTransaction, posted, answer)
    expect(hospital.post(unsentPart(current)).zanvikDiagnoses?.filter(({ voided }) => !voided)).toEqual([])
  })

  it('keeps the name of a prescription whose revision a colleague has deleted', () => {
    const read = saveAll(consultation({ drugOrders: [drug('iron')] })) as EncounterTransaction
    const answered = new Hospital().post(unsentPart(read))
    const [order = {}] = answered.drugOrders?.map(({ localUuid: _, ...each }) => each) ?? []
    const deleted: DrugOrderRecord = {
      ...order,
      uuid: 'hers',
      action: 'REVISE',
      previousOrderUuid: order.uuid,
      voided: true,
    }
    const { drugOrders } = mergeServerAnswer(read, read, { ...answered, drugOrders: [order, deleted] })
    expect(drugOrders?.map(({ localUuid }) => localUuid)).toEqual([read.drugOrders?.[0]?.localUuid, undefined])
  })

  it('leaves a test ordered that a colleague has withdrawn too, and then ordered again', () => {
    const withdrawal: TestOrderRecord = { ...test('smear'), action: 'DISCONTINUE', previousOrderUuid: 'order-1' }
    const hospital = new Hospital()
    const record = saveAll(
      hospital.post(consultation({ orders: [test('smear')] })),
      consultation({ orders: [withdrawal] }),
    )
    const answer = hospital.post(consultation({ orders: [withdrawal, test('smear', 'thick film')] }))
    const current = mergeServerAnswer(record as EncounterTransaction, consultation(), answer)
    expect([summary(current).tests, unsentPart(current).orders]).toEqual([['smear: thick film'], []])
  })

  it('is taken as it is when nothing was saved meanwhile', () => {
    const read = consultation({ orders: [test('smear')], disposition: { code: 'ADMIT' } })
    const answer = { ...new Hospital().post(unsentPart(read)), encounterTypeUuid: 'known only there' }
    for (const sent of [read, unsentPart(read)]) expect(mergeServerAnswer(read, sent, answer)).toMatchObject(answer)
  })
})

/**
 * One tablet whose clinician orders, changes and withdraws while posts are under way; `meant` is what the record must
 * say in the end.
 */
function day(seed: number) {
  let state = seed
  const chance = (count: number) => {
    state = (state * 48271) % 2147483647
    return state % count
  }
  const hospital = new Hospital()
  const meant = {
    observations: new Map<string, number>(),
    tests: new Map<string, string>(),
    drugs: new Set<string>(),
    diagnoses: new Map<string, string>(),
  }
  const pulses = [1, 2, 3].map(number => anObservation(`Pulse${number}`, 0))
  let record = consultation()
  let post: { read: EncounterTransaction; answer: EncounterTransaction } | undefined

  /**
   * As the orders tab leaves the orders of the stored encounter: unsent ones are all named, and so are
   * withdrawals.
   */
  function ordersAfter(concept: string): TestOrderRecord[] {
    const shown = (record.orders ?? []).filter(({ action, dateStopped }) => action !== 'DISCONTINUE' && !dateStopped)
    const own = shown.find(order => order.concept.uuid === concept)
    const unsent = shown
      .filter(({ uuid }) => !uuid)
      .map(order => test(order.concept.uuid, order.commentToFulfiller ?? undefined))
    if (!own) {
      const note = `note ${chance(100)}`
      meant.tests.set(concept, note)
      return [...unsent, test(concept, note)]
    }
    meant.tests.delete(concept)
    if (!own.uuid) return [...unsent.filter(order => order.concept.uuid !== concept), withdrawalOf(own)]
    return [...unsent, { ...test(concept), action: 'DISCONTINUE', previousOrderUuid: own.uuid }]
  }

  const steps = [
    () => {
      const [prescribed, found, certainty] = [`drug ${meant.drugs.size}`, `diagnosis ${chance(4)}`, `${chance(100)}`]
      meant.drugs.add(prescribed)
      meant.diagnoses.set(found, certainty)
      const orders = ordersAfter(`test ${chance(3)}`)
      record = saveOver(
        record,
        consultation({ orders, drugOrders: [drug(prescribed)], zanvikDiagnoses: [diagnosis(found, certainty)] }),
      ) as EncounterTransaction
    },
    () => {
      const [pulse, value] = [pulses[chance(3)] as ObservationRecord, chance(200)]
      meant.observations.set(String(pulse.concept.name), value)
      record = saveOver(record, registrationVisit([{ ...pulse, value }])) as EncounterTransaction
    },
    () => {
      if (post) record = stored(mergeServerAnswer(record, post.read, post.answer))
      post = post ? undefined : { read: record, answer: hospital.post(unsentPart(record)) }
    },
  ]
  for (let step = 0; step < 30; step++) steps[chance(3)]?.()
  if (post) record = stored(mergeServerAnswer(record, post.read, post.answer))
  const received = summary(hospital.post(unsentPart(record)))
  return {
    received: Object.values(received).map(list => [...(list ?? [])].sort()),
    meant: [
      [...meant.observations].map(([name, value]) => `${name} ${value}`),
      [...meant.diagnoses].map(([name, certainty]) => `${name} ${certainty}`),
      [...meant.tests].map(([name, note]) => `${name}: ${note}`),
      [...meant.drugs],
    ].map(list => list.sort()),
  }
}

it('loses and doubles nothing, in whatever order saves, posts and answers come', { timeout: 30_000 }, () => {
  for (let seed = 1; seed <= 200; seed++) {
    const { received, meant } = day(seed)
    expect(received, `seed ${seed}`).toEqual(meant)
  }
})
