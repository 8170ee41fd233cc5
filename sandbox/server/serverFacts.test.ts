// @vitest-environment node
import { describe, expect, it, vi } from 'vitest'
import type { DrugOrderRecord, EncounterTransaction, ObservationRecord } from '../../app/common/records/encounter'
import {
  anEncounter,
  anObservation,
  aPatient,
  attributeTypes,
  identifierTypes,
  people,
} from '../../app/common/records/testRecords'
import { generateUuid } from '../../app/common/util/uuid'
import type { Account } from './hospital/accounts'
import { clock, day } from './hospital/dates'
import { conceptUuid } from './hospital/dictionary'
import { type Habits, otherHabits, standardHabits } from './hospital/habits'
import { drugs } from './hospital/ordering/pharmacy'
import { uuidOf } from './hospital/seed'
import { createServer } from './index'

/**
 * Puts a table of requests to servers that run in the test's own process, and compares what comes
 * back with the answer in each row. A row names a fact, a function that gets a client, the
 * expected answer and, where they matter, the habits that differ from the standard ones. The loop
 * at the end builds a client for each row, so a row can change accounts, sessions or orders
 * without tidying up. Refusals are turned into plain strings, which lets a row go on after one and
 * compare a whole sequence at once. Times are offsets in seconds from one fixed moment.
 */
const V1 = '/openmrs/ws/rest/v1'
const encounters = `${V1}/zanvikcore/zanvikencounter`
const profiles = `${V1}/zanvikcore/patientprofile/`
/**
 * The answers write dates with the offset +0530, so this moment reads there as 15:30 on the same
 * day. Expected texts below depend on it.
 */
const now = new Date('2026-12-20T10:00:00Z')
const HOUR = 3600
/**
 * Divided because `at` and the expected offsets count in seconds.
 */
const DAY = day / 1000
/** So many seconds from now. */
const at = (seconds: number) => new Date(Number(now) + seconds * 1000)

/** A doctor's requests to a server of its own. */
function aClient(habits: Partial<Habits> = {}) {
  // Comes before the server is made, so that whatever reads this clock during the set-up gets the
  // fixed time too. Just `clock.now` is replaced: code that calls `new Date()` itself would still
  // see the real time.
  vi.spyOn(clock, 'now').mockReturnValue(now)
  // The row's habits are spread last and win, so a row names only those that its answer depends
  // on.
  const { app, hospital, signIn } = createServer({ patients: 3, habits: { ...standardHabits, ...habits } })
  const Cookie = signIn('doctor')
  // The account is the object that the server itself uses, not a copy. Rows change its password,
  // rights or user name directly and expect the next request to feel it. It is looked up before a
  // row can alter the name.
  const doctor = hospital.accounts.find(({ username }) => username === 'doctor') as Account

  // A body makes the request a POST unless a method is given, and even an empty object counts as a
  // body. Headers that are passed replace the default ones entirely, so a caller who gives some
  // sends no session cookie unless it is among them.
  async function ask(path: string, body?: unknown, method = body ? 'POST' : 'GET', headers: object = { Cookie }) {
    const answer = await app.request(path, {
      headers: { ...headers },
      method,
      body: body ? JSON.stringify(body) : undefined,
    })
    // A body can be read once, so it is read as text and parsed from that. Callers need both, as
    // some answers are pages or are empty.
    const text = await answer.text()
    // Judged by the first character: an object or a list is parsed, while a page that begins with
    // "<" or an empty answer leaves `data` null instead of making the parser throw.
    const isJson = /^[[{]/.test(text)
    // Keeps the name and value in front of the first semicolon, which is the form that a Cookie
    // header takes. It is undefined if the answer sets no cookie.
    const cookie = answer.headers.get('Set-Cookie')?.split(';')[0]
    // biome-ignore lint/suspicious/noExplicitAny: answers are read as a client reads them
    return { status: answer.status, text, data: (isJson ? JSON.parse(text) : null) as any, cookie }
  }
  // The headers given here displace the session cookie, so the answer depends on the credentials
  // alone. `Buffer.from` encodes text as UTF-8 before the base64 step. Status and outcome are
  // returned together because a wrong password is answered with 200 as well.
  const logIn = async (credentials: string) => {
    const { status, data } = await ask(`${V1}/session`, undefined, 'GET', {
      Authorization: `Basic ${Buffer.from(credentials).toString('base64')}`,
    })
    return [status, data.authenticated]
  }
  /** Posts an encounter that began an hour ago. A refusal is thrown as its status and message. */
  const save = async (changes: Partial<EncounterTransaction> = {}): Promise<EncounterTransaction> => {
    // The changes come last, so an encounter that was answered earlier can be spread into them: it
    // brings its own identifier and time, and the post then edits it rather than making another.
    // The hour's distance leaves room for orders and observations dated between the encounter and
    // now.
    const { status, data } = await ask(encounters, anEncounter({ encounterDateTime: at(-HOUR), ...changes }))
    // The text made here is what rows compare, for example "400 Invalid Submission". It relies on
    // refusals being JSON with an `error`; an answer that is a page would end in a TypeError
    // instead.
    if (status !== 200) throw new Error(`${status} ${data.error.message}`)
    return data
  }
  /** In an encounter of their own, with whatever else it says. */
  const prescribe = async (drugOrders: DrugOrderRecord[], changes: Partial<EncounterTransaction> = {}) =>
    (await save({ ...changes, drugOrders })).drugOrders as DrugOrderRecord[]
  // Takes the first order of the answer, which is the one sent as long as the encounter holds no
  // others.
  const prescribeOne = async (order: DrugOrderRecord, changes?: Partial<EncounterTransaction>) =>
    (await prescribe([order], changes))[0] as DrugOrderRecord
  return { ask, logIn, save, prescribe, prescribeOne, hospital, doctor, Cookie }
}
type Client = ReturnType<typeof aClient>

const TAKEN = 'taken'
/**
 * Turns a sending into a string that can be compared: "taken" if it succeeds, whatever the result,
 * and otherwise the message of the error, such as "400 Invalid Submission". The promise it returns
 * is fulfilled in both cases, so a row can list several fates and `Promise.all` doesn't stop at
 * the first refusal.
 */
const fateOf = (sending: Promise<unknown>): Promise<string> =>
  sending.then(
    () => TAKEN,
    ({ message }: Error) => message,
  )

/**
 * Replaces the concept by one that holds just the identifier from the server's dictionary, because
 * the server has to find it. The changes follow and can override that as well.
 */
const named = (concept: string, value: unknown, changes: Partial<ObservationRecord> = {}) =>
  anObservation(concept, value, { concept: { uuid: conceptUuid(concept) }, ...changes })
/**
 * The default stands in for a missing list only; null, which some habits answer for an empty list,
 * would still throw.
 */
const uuidsIn = (records: readonly { readonly uuid?: string | null }[] = []) => records.map(({ uuid }) => uuid)
const haemoglobin = { concept: { uuid: conceptUuid('Haemoglobin') } }
const fever = { freeTextAnswer: 'Fever', order: 'PRIMARY', certainty: 'PRESUMED' }
const note = (value: string, uuid: string) => named('Disposition Note', value, { uuid })
/**
 * The note brings an identifier of its own so that a row can check that it isn't the one that
 * comes back.
 */
const admitted = { code: 'ADMIT', additionalObs: [note('Ward 7', 'own')] }

/**
 * Names neither an action nor a quantity, and is accepted like that; the row on quantities shows
 * that the same order with the action NEW is refused for lack of one.
 */
const tea = (changes: Partial<DrugOrderRecord> = {}): DrugOrderRecord => ({
  drugNonCoded: 'Ginger tea',
  duration: 5,
  durationUnits: 'Day(s)',
  ...changes,
})
/**
 * Built on `tea` because a stop needs a unit of duration too, as a row below shows.
 */
const stop = (previousOrderUuid: DrugOrderRecord['uuid'], changes: Partial<DrugOrderRecord> = {}) =>
  tea({ action: 'DISCONTINUE', previousOrderUuid, ...changes })
const revision = (previousOrderUuid: DrugOrderRecord['uuid'], changes: Partial<DrugOrderRecord> = {}) =>
  tea({ action: 'REVISE', previousOrderUuid, ...changes })
/** From when to when it is taken, in seconds from now. */
const timesOf = ({ effectiveStartDate, effectiveStopDate }: DrugOrderRecord) =>
  [effectiveStartDate, effectiveStopDate].map(date => (Number(date) - Number(now)) / 1000)
/**
 * An order's last second still belongs to it, so five days from second 0 end at 5 × 86400 − 1 =
 * 431999.
 */
const FIVE_DAYS = 5 * DAY - 1
const OVERLAP = '500 [Order.cannot.have.more.than.one]'
const ENDED = '500 Cannot stop an order that is already stopped, expired or voided'

/** A new patient with something of the given length in each of her fields in turn. */
async function fatesOfPatientsWith({ ask }: Client, length: number) {
  const text = 'a'.repeat(length)
  const phone = { attributeType: { uuid: attributeTypes.phone.uuid }, value: text }
  // Each entry changes one field, so that a refusal can be put down to that field. The results
  // keep this order: name, attribute, identifier.
  const fates = [
    { person: { names: [{ givenName: text }] } },
    { person: { attributes: [phone] } },
    { identifiers: [{ identifierType: identifierTypes.nationalId.uuid, identifier: text }] },
  ].map(async ({ person, ...others }) => {
    const patient = aPatient()
    // The entry's person is merged into the valid one, so the rest of it stays. The third entry
    // has none, and spreading undefined adds nothing. Identifiers, by contrast, replace the
    // patient's whole list.
    const { status } = await ask(profiles, {
      patient: { ...patient, ...others, person: { ...patient.person, ...person } },
    })
    return status
  })
  // The requests run side by side, but the statuses come back in the order of the entries.
  return Promise.all(fates)
}

/** Asks with the cookie of an expired session, and once more with the cookie that the answer brings. */
async function askTwiceAfterExpiry({ ask, hospital, Cookie }: Client) {
  // Empties the server's store while the client keeps its cookie, which then names a session that
  // the server no longer knows.
  hospital.sessions.clear()
  const answers = []
  for (const [method, path] of [
    ['DELETE', 'session'],
    ['GET', 'session'],
    ['GET', 'location'],
  ] as const) {
    // Sends the old cookie in every round, so that each of the three requests meets the expiry
    // afresh instead of profiting from the round before.
    const first = await ask(`${V1}/${path}`, undefined, method, { Cookie })
    // Repeats the request with the cookie that the refusal has set. Success here is what "once"
    // means in the row: the client can simply ask again.
    const second = await ask(`${V1}/${path}`, undefined, method, { Cookie: first.cookie })
    answers.push([first.status, first.text.includes('Session timed out'), second.status < 300])
  }
  return answers
}

/** Of a pulse that is sent back with each of these changes, the status of the copy, and whether the old one is voided. */
async function editsAmong({ ask, save }: Client, ...changes: Partial<ObservationRecord>[]) {
  const edits = []
  for (const change of changes) {
    // A new encounter for each change, so that no edit builds on the one before.
    const first = await save({ observations: [named('Pulse', 72, { observationDateTime: at(-60) })] })
    const [pulse] = first.observations as [ObservationRecord]
    // Sends the encounter back as it was answered, with one observation altered. The answer holds
    // either the same observation or a copy under another identifier.
    const [next] = (await save({ ...first, observations: [{ ...pulse, ...change }] })).observations as [
      ObservationRecord,
    ]
    // Asked for by its own identifier, because the encounter's answer shows the copy in its place.
    const { voided } = (await ask(`${V1}/obs/${pulse.uuid}`)).data
    // An unchanged identifier means that no copy was made, which is noted as null. An edit gives
    // the status of the copy and true for the old one, as in ["AMENDED", true].
    edits.push([next.uuid === pulse.uuid ? null : next.status, voided])
  }
  return edits
}

/**
 * The answer is compared with `toEqual`, so it may hold matchers such as `expect.stringMatching`
 * at any depth. A row without habits gets the standard ones.
 */
type Fact = [fact: string, request: (client: Client) => unknown, answer: unknown, habits?: Partial<Habits>]

/** How hospitals' servers answer what the app asks, with the standard habits unless others are named. */
const FACTS: Readonly<Record<string, readonly Fact[]>> = {
  'a session': [
    ['that has expired refuses whatever is asked, once', askTwiceAfterExpiry, Array(3).fill([401, true, true])],
    [
      'that has expired is forbidden by older servers',
      askTwiceAfterExpiry,
      Array(3).fill([403, true, true]),
      { refusesExpiredSessionWith: 403 },
    ],
    [
      'begins with a name and a password in UTF-8',
      ({ logIn, doctor }) => {
        // Set on the account itself, past the rules for changing a password. The letters ö and ß
        // take two bytes each in UTF-8, so another encoding on either side would make the log-in
        // fail.
        doctor.password = 'Größe1'
        return logIn('doctor:Größe1')
      },
      [200, true],
    ],
    [
      'isn’t opened by a password with a colon, although it can be changed to one',
      async ({ ask, logIn }) => {
        // The change is accepted with 200, and the log-in after it still answers `authenticated:
        // false`. A client has to keep colons out of new passwords itself.
        const { status } = await ask(`${V1}/password`, { oldPassword: 'Doctor123', newPassword: 'Doctor:456' })
        return [status, await logIn('doctor:Doctor:456')]
      },
      [200, [200, false]],
    ],
    ['isn’t opened by a wrong password, which is no failure', ({ logIn }) => logIn('doctor:wrong'), [200, false]],
    [
      'of somebody who lacks a right forbids what needs it',
      async ({ ask, doctor }) => {
        // The session was opened before the rights were taken away, so the 403 shows that they
        // count for sessions that are already open.
        Object.assign(doctor, { privileges: [] })
        return (await ask(`${V1}/user/${doctor.uuid}`, { userProperties: {} })).status
      },
      403,
    ],
    [
      'can be that of an account without a user name',
      async ({ ask, doctor }) => {
        Object.assign(doctor, { username: '' })
        // The account can't be found by its emptied name, so its system identifier is asked for.
        // The empty name is answered as null, not as an empty text.
        return (await ask(`${V1}/user?username=${doctor.systemId}&v=custom:(username)`)).data.results
      },
      [{ username: null }],
    ],
  ],

  'an answer': [
    [
      'has empty lists and texts, and leaves out a few fields',
      async ({ save }) => {
        // Drug orders get no default, so the empty list that is expected has to come from the
        // server itself.
        const {
          observations = [],
          orders = [],
          drugOrders,
        } = await save({
          observations: [named('Posture', { uuid: conceptUuid('Sitting') })],
          orders: [haemoglobin],
        })
        const [{ groupMembers, comment, concept } = {} as ObservationRecord] = observations
        // The last two entries test with `in` whether the key is there at all; a field that is
        // present but null would give true.
        return [drugOrders, groupMembers, comment, 'units' in concept, 'voided' in (orders[0] ?? {})]
      },
      [[], [], null, false, false],
    ],
    [
      'has null in the place of empty lists behind some modules',
      async ({ save }) => (await save()).drugOrders,
      null,
      { answersNullForEmptyLists: true },
    ],
    [
      'has no address of a patient without any, and types that don’t tell their names',
      async ({ ask }) => {
        const patient = aPatient()
        // An address whose fields are all null is not kept: the answer has null for the preferred
        // one and an empty list.
        const person = { ...patient.person, addresses: [{ cityVillage: null }] }
        const { data } = await ask(profiles, { patient: { ...patient, person } })
        const { preferredAddress, addresses } = data.patient.person
        // The keys are compared as a list, so this fails if a name is added to the type and also
        // if the order changes.
        return [preferredAddress, addresses, Object.keys(data.patient.identifiers[0].identifierType)]
      },
      [null, [], ['uuid', 'display']],
    ],
    [
      'to an invalid record tells the reasons by field, and no detail',
      async ({ ask }) => {
        const patient = aPatient()
        return (await ask(profiles, { patient: { ...patient, person: { ...patient.person, gender: null } } })).data
          .error
      },
      {
        message: 'Invalid Submission',
        code: '',
        detail: '',
        globalErrors: [],
        fieldErrors: { gender: [{ code: '', message: 'Patient must have a gender' }] },
      },
    ],
    [
      'takes names, attributes and identifiers of 50 characters',
      client => fatesOfPatientsWith(client, 50),
      [200, 200, 200],
    ],
    ['refuses longer ones', client => fatesOfPatientsWith(client, 51), [400, 400, 400]],
    [
      'takes free-text drugs and reasons of 255 characters, and refuses longer ones',
      async ({ prescribe, prescribeOne }) => {
        const fates = []
        // The length that is refused comes first. Each round adds the fate of the drug and then
        // that of the reason, which gives two refusals followed by two successes.
        for (const length of [256, 255]) {
          fates.push(await fateOf(prescribe([tea({ drugNonCoded: 'a'.repeat(length) })])))
          // The name holds the length because the stop in the first round is refused and its order
          // goes on; a second order of the same drug would overlap with it.
          const { uuid } = await prescribeOne(tea({ drugNonCoded: `Tea ${length}` }))
          fates.push(await fateOf(prescribe([stop(uuid, { orderReasonText: 'a'.repeat(length) })])))
        }
        return fates
      },
      ['400 Invalid Submission', '400 Invalid Submission', TAKEN, TAKEN],
    ],
    [
      'has dates with the server’s offset, but numbers in drug orders, and takes a text without offset for UTC',
      async ({ save }) => {
        // The text has no offset. Read as UTC, 09:00 is 14:30 at +0530, which is the text expected
        // back. The drug order, which tells no date, is activated at the fixed moment and not with
        // the encounter, and its date comes as a number.
        const { encounterDateTime, drugOrders } = await save({
          encounterDateTime: '2026-12-20T09:00:00',
          drugOrders: [tea()],
        })
        return [encounterDateTime, drugOrders?.[0]?.dateActivated]
      },
      ['2026-12-20T14:30:00.000+0530', Number(now)],
    ],
    [
      'leaves the time zone out of a value that is a moment',
      async ({ save }) =>
        (await save({ observations: [named('Last Meal', '2026-12-20 08:15:00')] })).observations?.map(
          ({ value }) => value,
        ),
      ['2026-12-20 08:15:00'],
    ],
    ...(
      [
        ['a comma before a closing bracket', 'user?v=custom:(uuid,person:(uuid,))', 400],
        ['a name that the record doesn’t have', 'user?v=custom:(uuid,nickname)', 400],
        ['the provider of an encounter', `encounter?patient=${people.meena.uuid}&v=custom:(uuid,provider)`, 400],
        ['its providers', `encounter?patient=${people.meena.uuid}&v=custom:(encounterProviders:(provider))`, 200],
        ['the limits of a concept without any', `concept/${conceptUuid('Posture')}?v=custom:(uuid,hiNormal)`, 200],
      ] as const
    ).map(
      ([what, path, status]): Fact => [
        `to a request for ${what} is ${status}`,
        async ({ ask, save }) => {
          // Stored for all the paths alike, although just two of them ask for encounters.
          await save()
          return (await ask(`${V1}/${path}`)).status
        },
        status,
      ],
    ),
    [
      'to a refused change of password is a page, whatever the reason',
      async ({ ask }) => {
        const change = async (oldPassword: string, newPassword: string) => {
          const { status, text } = await ask(`${V1}/password`, { oldPassword, newPassword })
          return [status, text.includes('<h1>')]
        }
        // The first has a wrong old password, the second the right one with a new password that
        // lacks a capital. Both give 500 and a page, so the status doesn't tell a client which of
        // the two went wrong.
        return [await change('wrong', 'Doctor456'), await change('Doctor123', 'doctor456')]
      },
      Array(2).fill([500, true]),
    ],
    ...[true, false].map(
      (answersNothingForNoEvents): Fact => [
        `without events has ${answersNothingForNoEvents ? 'no' : 'a'} body`,
        async ({ ask }) => (await ask('/event-log-service/rest/eventlog/events/patient?filterBy=nowhere')).text === '',
        answersNothingForNoEvents,
        { answersNothingForNoEvents },
      ],
    ),
  ],

  'an encounter that is posted': [
    [
      'is stored whole or not at all, and by its observations a device can ask which',
      async ({ ask, save }) => {
        // Both are made here so that their identifiers are known even if the post is refused.
        const [lost, kept] = [named('Pulse', 72), named('Pulse', 73)]
        // The two equal drug orders clash with each other and get the whole post refused, although
        // its observation has nothing wrong with it.
        const refused = anEncounter({ encounterDateTime: at(-HOUR), observations: [lost], drugOrders: [tea(), tea()] })
        // The entries are awaited one after the other, so the questions are put once both posts
        // are over. The lost pulse answers 404 and the kept one 200: after a broken connection, a
        // device can find out in this way whether its post arrived.
        return [
          await fateOf(save(refused)),
          await fateOf(save({ observations: [kept] })),
          (await ask(`${encounters}/${refused.encounterUuid}`)).status,
          (await ask(`${V1}/obs/${lost.uuid}`)).status,
          (await ask(`${V1}/obs/${kept.uuid}`)).status,
        ]
      },
      [OVERLAP, TAKEN, 404, 404, 200],
    ],
    [
      'twice stands once with its observations, under the identifiers that it brought; tests and diagnoses stand twice',
      async ({ save }) => {
        // Kept in a variable so that exactly the same content, identifiers included, is posted
        // twice.
        const sent = anEncounter({
          encounterDateTime: at(-HOUR),
          observations: [named('Note', 'Tired', { uuid: 'own observation' })],
          orders: [haemoglobin],
          zanvikDiagnoses: [fever],
        })
        await save(sent)
        const { encounterUuid, observations, orders, zanvikDiagnoses } = await save(sent)
        // The encounter and the observation are recognised by the identifiers that they brought.
        // The test and the diagnosis bring none and are added again, hence two of each.
        return [encounterUuid === sent.encounterUuid, uuidsIn(observations), orders?.length, zanvikDiagnoses?.length]
      },
      [true, ['own observation'], 2, 2],
    ],
    [
      'fails for a test with an identifier of the device’s own',
      ({ save }) => fateOf(save({ orders: [{ ...haemoglobin, uuid: 'own' }] })),
      expect.stringMatching(/^500 .*identifier/),
    ],
    [
      'gives drug orders other identifiers, is refused the second time, and keeps their instructions to the letter',
      async ({ prescribeOne }) => {
        // The spacing is uneven on purpose, with two blanks after the comma. Parsing the text and
        // writing it anew would even it out, and the strict comparison below would notice.
        const administrationInstructions = '{"additionalInstructions": "Ō ½ \\"a\\"",  "name":"own"}'
        const order = tea({ uuid: 'own', dosingInstructions: { administrationInstructions } })
        const { uuid, dosingInstructions } = await prescribeOne(order)
        return [
          uuid === 'own',
          dosingInstructions?.administrationInstructions === administrationInstructions,
          await fateOf(prescribeOne(order)),
        ]
      },
      [false, true, OVERLAP],
    ],
    [
      'edits an observation by its value, comment, rating, status or second, and then marks it',
      client =>
        editsAmong(
          client,
          {},
          { value: 80 },
          { comment: 'At rest' },
          { interpretation: undefined },
          { status: 'AMENDED' },
          { observationDateTime: at(-59) },
          { observationDateTime: at(-59.5) },
        ),
      [[null, false], ...Array(6).fill(['AMENDED', true])],
    ],
    [
      'without the mark edits an edited observation again',
      async ({ save }) => {
        const first = await save({ observations: [named('Note', 'Tired')] })
        const [tired] = first.observations as [ObservationRecord]
        const second = await save({ ...first, observations: [{ ...tired, value: 'Weak' }] })
        const [weak] = second.observations as [ObservationRecord]
        // Sent just as it was answered, with its mark, the observation keeps its identifier.
        const third = await save({ ...second, observations: [weak] })
        // Leaves the status out of the post altogether, since `JSON.stringify` drops undefined
        // fields. The value is the same as before, yet a new copy is made, so a client has to send
        // the status back.
        const fourth = await save({ ...second, observations: [{ ...weak, status: undefined }] })
        return [third, fourth].map(({ observations }) => observations?.[0]?.uuid === weak.uuid)
      },
      [true, false],
    ],
    ...(
      [
        ['has its numbers rated', {}, ['CRITICALLY_HIGH', 'HIGH', 'NORMAL', 'LOW', 'CRITICALLY_LOW']],
        ['keeps the ratings that it brings on older servers', { ratesNumbers: false }, Array(5).fill('ABNORMAL')],
      ] as const
    ).map(
      ([fact, habits, ratings]): Fact => [
        fact,
        async ({ save }) => {
          // The values run from far too high to far too low, and all bring the same rating. A
          // server that rates numbers replaces it, 41 becoming CRITICALLY_HIGH and 37 NORMAL; one
          // that doesn't returns it five times.
          const sent = [41, 38, 37, 35.5, 34].map(value => named('Temperature', value, { interpretation: 'ABNORMAL' }))
          return (await save({ observations: sent })).observations?.map(({ interpretation }) => interpretation)
        },
        ratings,
        habits,
      ],
    ),
    ...[true, false].map(
      (refusesBlankTexts): Fact => [
        `is refused for an observation that holds nothing, ${refusesBlankTexts ? 'and' : 'but not'} for one of blanks`,
        async ({ save }) => {
          // Separates the observations from the rest, so that the rest can be sent with each
          // candidate in turn.
          const { observations, ...first } = await save({ observations: [named('Note', 'Tired')] })
          // Keeps the identifier of the stored note, so the blank text arrives as an edit of it
          // and not as a new observation.
          const blank = { ...(observations?.[0] as ObservationRecord), value: ' \n' }
          const each = [
            named('Note', null),
            named('Vitals', null, { groupMembers: [] }),
            blank,
            { ...blank, voided: true },
          ]
          // A missing value and an empty group are refused with 400 under either habit. The two
          // blanks depend on the habit and are refused with 500, and being voided doesn't spare
          // the last one.
          return Promise.all(each.map(observation => fateOf(save({ ...first, observations: [observation] }))))
        },
        [
          ...Array(2).fill('400 Invalid Submission'),
          ...Array(2).fill(refusesBlankTexts ? expect.stringMatching(/^500 /) : TAKEN),
        ],
        { refusesBlankTexts },
      ],
    ),
    [
      'has a disposition by its code alone, which may be told with a name',
      async ({ ask, save }) => {
        const { mappings } = (await ask(`${V1}/concept/${conceptUuid('Admit Patient')}`)).data
        // The second code is written as the mapping shows it, with the name in brackets, and is
        // refused. A client that reads codes from mappings has to cut the name off before sending
        // one.
        const fates = ['ADMIT', 'ADMIT (Admit to a ward)'].map(code => fateOf(save({ disposition: { code } })))
        return [mappings[0].display, await Promise.all(fates)]
      },
      ['org.openmrs.module.emrapi: ADMIT (Admit to a ward)', [TAKEN, expect.stringMatching(/^500 /)]],
    ],
    [
      'makes a cancelled disposition if none stands, and knows its note by the concept',
      async ({ save }) => {
        // Nothing stands yet, so the cancelled disposition is stored as a valid one, with its
        // note. A client that never saved a disposition mustn't send its cancellation.
        const first = await save({ disposition: { ...admitted, voided: true } })
        // The note comes under another identifier, but with the same concept. It replaces "Ward 7"
        // instead of standing beside it, so the answer holds "Ward 8" alone.
        const moved = await save({ ...first, disposition: { ...admitted, additionalObs: [note('Ward 8', 'other')] } })
        // The same cancellation as at first, but now there is a disposition to cancel, and the
        // answer has null.
        const last = await save({ ...moved, disposition: { ...admitted, voided: true } })
        const notes = [first, moved].map(({ disposition }) => disposition?.additionalObs as ObservationRecord[])
        return [
          first.disposition?.voided,
          notes.map(each => each.map(({ value }) => value)),
          notes.flat().some(({ uuid }) => uuid === 'own' || uuid === 'other'),
          last.disposition,
        ]
      },
      [false, [['Ward 7'], ['Ward 8']], false, null],
    ],
    ...[true, false].map(
      (copiesCommentedDiagnoses): Fact => [
        `${copiesCommentedDiagnoses ? 'copies' : 'keeps'} a diagnosis whose comment is edited`,
        async ({ save }) => {
          const first = await save({ zanvikDiagnoses: [fever] })
          const [made] = first.zanvikDiagnoses ?? []
          const isAnother = async (change: object) => {
            // Each change starts from the diagnosis as it was first answered, so the second
            // doesn't include the changed certainty.
            const { zanvikDiagnoses } = await save({ ...first, zanvikDiagnoses: [{ ...made, ...change }] })
            // A different `existingObs` means that the diagnosis was stored anew. A client that
            // holds the old one would then point to a record that has been replaced.
            return zanvikDiagnoses?.map(({ existingObs }) => existingObs !== made?.existingObs)
          }
          return [await isAnother({ certainty: 'CONFIRMED' }), await isAnother({ comments: 'Since Monday' })]
        },
        [[false], [copiesCommentedDiagnoses]],
        { copiesCommentedDiagnoses },
      ],
    ),
    ...[false, true].map(
      (answersVoidedMembers): Fact => [
        `is answered with voided observations, and ${answersVoidedMembers ? 'also' : 'without'} voided members and diagnoses`,
        async ({ ask, save }) => {
          const members = [named('Pulse', 72), named('Temperature', 37)]
          const first = await save({
            observations: [named('Vitals', null, { groupMembers: members }), named('Note', 'Tired')],
            zanvikDiagnoses: [fever],
          })
          const [vitals, tired] = first.observations as [ObservationRecord, ObservationRecord]
          const [pulse] = vitals.groupMembers as [ObservationRecord]
          // The group is sent with the pulse alone. The temperature that is left out stays in it,
          // which is why one member remains when voided ones aren't answered, and two when they
          // are.
          await save({
            ...first,
            observations: [
              { ...vitals, groupMembers: [{ ...pulse, voided: true }] },
              { ...tired, voided: true },
            ],
            zanvikDiagnoses: first.zanvikDiagnoses?.map(each => ({ ...each, voided: true })),
          })
          // With `includeAll` the voided note is listed under either habit. Voided members and
          // diagnoses depend on the habit, so a client can't rely on this answer for them.
          const { data } = await ask(`${encounters}/${first.encounterUuid}?includeAll=true`)
          // Asked for directly, the pulse says that it is voided even where the encounter leaves
          // it out.
          const { data: member } = await ask(`${V1}/obs/${pulse.uuid}`)
          return [
            data.observations.map((each: ObservationRecord) => [each.voided, each.groupMembers?.length]),
            data.zanvikDiagnoses.length,
            member.voided,
          ]
        },
        [
          [
            [false, answersVoidedMembers ? 2 : 1],
            [true, 0],
          ],
          answersVoidedMembers ? 1 : 0,
          true,
        ],
        { answersVoidedMembers },
      ],
    ),
    [
      'is refused if it lies in the future',
      async ({ save }) => [
        await fateOf(save({ encounterDateTime: at(1) })),
        await fateOf(save({ encounterDateTime: now })),
      ],
      ['400 Invalid Submission', TAKEN],
    ],
    [
      'goes into the visit that is open, and is refused if it lies before that',
      async ({ ask, save }) => {
        // A patient of her own, so that the first encounter below is what opens her visit.
        const patientUuid = generateUuid()
        await ask(profiles, { patient: aPatient({ uuid: patientUuid }) })
        const { visitUuid } = await save({ patientUuid })
        const next = await save({ patientUuid, encounterDateTime: at(-60) })
        // The visit began with the first encounter, an hour ago. A post dated two hours ago names
        // no visit, is held against the open one and is refused for lying before its start.
        return [next.visitUuid === visitUuid, await fateOf(save({ patientUuid, encounterDateTime: at(-2 * HOUR) }))]
      },
      [true, '400 Invalid Submission'],
      { keepsToOpenVisit: true },
    ],
    [
      'begins a visit that stays open, also last week, if none is open',
      async ({ ask, save }) => {
        // The visit takes its start from the encounter: seven days before the fixed moment is 13
        // December, 15:30 at +0530. It has no end, although it began a week ago.
        const { visitUuid } = await save({ encounterDateTime: at(-7 * DAY) })
        const { startDatetime, stopDatetime } = (await ask(`${V1}/visit/${visitUuid}`)).data
        return [startDatetime, stopDatetime]
      },
      ['2026-12-13T15:30:00.000+0530', null],
      { keepsToOpenVisit: true },
    ],
    [
      'lies between the start and the end of the visit that it names, which is one of the patient’s',
      async ({ ask, save }) => {
        // Saved just to learn which patient the encounters are for.
        const { patientUuid } = await save()
        // A visit that is already over, from three to two hours ago, so that both of its limits
        // can be tried.
        const times = { startDatetime: at(-3 * HOUR), stopDatetime: at(-2 * HOUR) }
        const aVisit = async (patient: string) =>
          (await ask(`${V1}/visit`, { patient, visitType: 'OPD', ...times })).data.uuid
        const visitUuid = await aVisit(patientUuid)
        // Takes the patient's own visit unless another is given. Offsets of −4, −2.5 and −1 hours
        // then lie before, within and after it.
        const fateAt = (time: number, visit = visitUuid) =>
          fateOf(save({ patientUuid, visitUuid: visit, encounterDateTime: at(time) }))
        return [
          await fateAt(-4 * HOUR),
          await fateAt(-2.5 * HOUR),
          await fateAt(-HOUR),
          await fateAt(-2.5 * HOUR, await aVisit(people.meera.uuid)),
          await fateAt(-2.5 * HOUR, 'nowhere'),
        ]
      },
      [
        '400 Invalid Submission',
        TAKEN,
        '400 Invalid Submission',
        '400 Invalid Submission',
        expect.stringMatching(/^500 /),
      ],
    ],
    [
      'names its visit when it is posted again after that has been closed',
      async ({ ask, save }) => {
        const { encounterUuid, visitUuid } = await save()
        // The empty object is there to make `ask` send a POST.
        await ask(`${V1}/zanvikcore/visit/endVisit?visitUuid=${visitUuid}`, {})
        // The encounter is the same both times. Without its visit the post fails with 500 once
        // that visit is closed, so a client that may post again has to keep the visit's identifier
        // from the first answer.
        return [await fateOf(save({ encounterUuid })), await fateOf(save({ encounterUuid, visitUuid }))]
      },
      [expect.stringMatching(/^500 /), TAKEN],
      { keepsToOpenVisit: true },
    ],
    [
      'lets its visit start earlier, but neither later nor before the birth',
      async ({ ask, save }) => {
        const { visitUuid } = await save()
        // The visit began with its encounter an hour ago. A minute ago is later than that, two
        // hours ago is earlier, and 1900 lies before the birth; just the second is accepted.
        const starts = [at(-60), at(-2 * HOUR), new Date(1900, 0)]
        const answers = starts.map(startDatetime => ask(`${V1}/visit/${visitUuid}`, { startDatetime }))
        return (await Promise.all(answers)).map(({ status }) => status)
      },
      [400, 200, 400],
    ],
    [
      'isn’t joined to another one of its type',
      async ({ save }) => {
        const [one, other] = [await save(), await save()]
        return [one.visitUuid === other.visitUuid, one.encounterUuid === other.encounterUuid]
      },
      [true, false],
    ],
  ],

  'a drug order': [
    ...(
      [
        ['on its arrival', tea(), {}, 0],
        ['with its encounter behind some modules', tea(), otherHabits, -HOUR],
        ['when it was activated', tea({ dateActivated: at(-60) }), {}, -60],
        ['on its scheduled day', tea({ dateActivated: at(-60), scheduledDate: at(HOUR) }), {}, HOUR],
      ] as const
    ).map(
      ([when, order, habits, start]): Fact => [
        `begins ${when}, and ends a second before its duration is over`,
        async ({ prescribeOne }) => timesOf(await prescribeOne(order)),
        [start, start + FIVE_DAYS],
        habits,
      ],
    ),
    ...(
      [
        ['as soon as its revision is activated, though that starts later', {}, -1],
        ['when its revision starts, behind some modules', otherHabits, HOUR - 1],
      ] as const
    ).map(
      ([when, habits, end]): Fact => [
        `ends ${when}`,
        async ({ prescribe, prescribeOne }) => {
          const { uuid } = await prescribeOne(tea({ dateActivated: at(-60) }))
          // Activated now but starting in an hour. Within that hour the habits differ: the old
          // order has either ended at the activation or goes on until the new one starts.
          await prescribeOne(revision(uuid, { dateActivated: now, scheduledDate: at(HOUR) }))
          return [
            await fateOf(prescribe([tea({ scheduledDate: at(end) })])),
            await fateOf(prescribe([tea({ scheduledDate: at(end + 1), autoExpireDate: at(HOUR - 1) })])),
          ]
        },
        [OVERLAP, TAKEN],
        habits,
      ],
    ),
    [
      'is stopped when the stop is activated, neither in the future nor before its encounter',
      async ({ ask, prescribe, prescribeOne }) => {
        const { uuid, encounterUuid } = await prescribeOne(tea({ dateActivated: at(-HOUR) }))
        // Sends an end a day ahead as well, which has no effect: the answer shows the activation
        // as the moment of the stop.
        const stopAt = (seconds: number) =>
          fateOf(prescribe([stop(uuid, { dateActivated: at(seconds), dateStopped: at(DAY) })]))
        // The two refused stops come first and leave the order running, so that the third can
        // still stop it. The stop's own encounter lies an hour back, which puts −3601 one second
        // before it.
        const fates = [await stopAt(1), await stopAt(-HOUR - 1), await stopAt(-60)]
        const { data } = await ask(`${encounters}/${encounterUuid}`)
        return [...fates, (data.drugOrders[0].dateStopped - Number(now)) / 1000]
      },
      [
        '500 Cannot stop an order in the future',
        '500 Cannot stop an order before the encounter of its stop',
        TAKEN,
        -60,
      ],
    ],
    [
      'stands beside no other of its drug, whatever its letters; touching ends are too close, another drug is not',
      async ({ prescribe, prescribeOne }) => {
        // Runs from second 0 to second 431999. An order that starts in that last second overlaps,
        // and one that starts at 432000 is taken.
        await prescribeOne(tea())
        return [
          await fateOf(prescribe([tea({ drugNonCoded: 'GINGER Tea' })])),
          await fateOf(prescribe([tea({ scheduledDate: at(FIVE_DAYS) })])),
          await fateOf(prescribe([tea({ drug: { uuid: drugs[0]?.uuid ?? '' }, drugNonCoded: null })])),
          await fateOf(prescribe([tea({ scheduledDate: at(FIVE_DAYS + 1) })])),
        ]
      },
      [OVERLAP, OVERLAP, TAKEN, TAKEN],
    ],
    ...(
      [
        [
          'as of that day: what was given since is no hindrance, what has ended since is one',
          {},
          [TAKEN, TAKEN, OVERLAP],
        ],
        ['as of now by older servers', otherHabits, [ENDED, OVERLAP, TAKEN]],
      ] as const
    ).map(
      ([how, habits, fates]): Fact => [
        `of an earlier day is judged ${how}`,
        async ({ prescribe, prescribeOne }) => {
          // Written nine days back, so that orders activated on different days since then can all
          // belong to such an encounter.
          const then = { encounterDateTime: at(-9 * DAY) }
          // Runs from eight days ago until a second before three days ago. It was still being
          // taken five days ago, but has run out by now.
          const { uuid: runOut } = await prescribeOne(tea({ dateActivated: at(-8 * DAY) }), then)
          await prescribeOne(tea({ dateActivated: at(-DAY) }), then)
          const milk = { drugNonCoded: 'Milk' }
          const { uuid: stopped } = await prescribeOne(tea({ ...milk, dateActivated: at(-3 * DAY) }), then)
          // Ends the milk, which was begun three days ago and would otherwise still be running.
          await prescribeOne(stop(stopped, milk), then)
          // Judged as of its day, the tea's stop finds it running, the new tea doesn't meet the
          // one given a day later, and the milk meets the earlier milk. Judged as of now, all
          // three turn round: the tea has ended, the later tea is in the way, and the earlier milk
          // is stopped.
          return [
            await fateOf(prescribe([stop(runOut, { dateActivated: at(-5 * DAY) })], then)),
            await fateOf(prescribe([tea({ dateActivated: at(-2 * DAY) })], then)),
            await fateOf(prescribe([tea({ ...milk, dateActivated: at(-2 * DAY) })], then)),
          ]
        },
        fates,
        habits,
      ],
    ),
    [
      'can’t be changed once it has run out, nor in the second in which it was given',
      async ({ prescribe, prescribeOne }) => {
        const { uuid: runOut } = await prescribeOne(tea({ dateActivated: at(-HOUR), autoExpireDate: at(-60) }))
        const dateActivated = at(-120)
        // Another drug than the first, as this order is meant to run on beside the other changes.
        const { uuid } = await prescribeOne(tea({ drugNonCoded: 'Milk', dateActivated }))
        // The first two change an order that ended a minute ago. The others change a running one,
        // but bear the very moment of its own activation.
        const changes = [
          revision(runOut),
          stop(runOut),
          revision(uuid, { dateActivated }),
          stop(uuid, { dateActivated }),
        ]
        // All can be sent at once because each is refused and so alters nothing for the rest.
        return Promise.all(changes.map(change => fateOf(prescribe([change]))))
      },
      Array(4).fill(ENDED),
    ],
    ...(
      [
        ['that is told', { autoExpireDate: new Date(2026, 11, 24) }],
        ['that is worked out', { scheduledDate: new Date(2026, 11, 21, 0, 0, 1), duration: 3 }],
      ] as const
    ).map(
      ([which, order]): Fact => [
        `takes an end at midnight ${which} for the end of that day`,
        async ({ prescribeOne }) => new Date(Number((await prescribeOne(tea(order))).effectiveStopDate)),
        new Date(2026, 11, 24, 23, 59, 59),
      ],
    ),
    [
      'needs a quantity, and a unit of duration even for its stop',
      async ({ prescribe, prescribeOne }) => {
        const { uuid } = await prescribeOne(tea())
        const unnamed = { durationUnits: null }
        // The first is milk, so that the tea already running can't be the reason for the refusal.
        // The second leaves out the duration too, and the unit is demanded all the same.
        return [
          await fateOf(prescribe([tea({ action: 'NEW', drugNonCoded: 'Milk' })])),
          await fateOf(prescribe([revision(uuid, { ...unnamed, duration: null })])),
          await fateOf(prescribe([stop(uuid, unnamed)])),
        ]
      },
      [
        expect.stringContaining('quantity'),
        ...Array(2).fill(expect.stringContaining('500 [DrugOrder.error.durationUnits')),
      ],
    ],
    ...(
      [
        ['refuses every later save of its encounter', {}, expect.stringMatching(/^500 .*route/)],
        ['is left alone by older servers', otherHabits, TAKEN],
      ] as const
    ).map(
      ([what, habits, fate]): Fact => [
        `whose route has been taken out ${what}`,
        async ({ hospital, save }) => {
          const saved = await save({ drugOrders: [tea({ dosingInstructions: { route: 'Oral' } })] })
          // Done after the order has been stored, which is how a stored order comes to have a
          // route that the server no longer offers.
          hospital.takenOut.add('Oral')
          // Sends no drug order at all. Where the post is refused, it is for the order already
          // stored in the encounter, so even an unrelated pulse can't be added there any more.
          const next = { ...saved, drugOrders: [], observations: [named('Pulse', 72)] }
          // The second save makes another encounter and succeeds under either habit.
          return [await fateOf(save(next)), await fateOf(save())]
        },
        [fate, TAKEN],
        habits,
      ],
    ),
    [
      'of an order set is stored before the stop that would make room for it',
      async ({ prescribe, prescribeOne }) => {
        const { uuid } = await prescribeOne(tea({ dateActivated: at(-60) }))
        const orderGroup = { orderSet: { uuid: uuidOf('order set', 'Teas') } }
        // The stop stands first in the list and would end the old tea a second before the new one
        // begins. The order of the set is nevertheless checked while the old tea still runs, hence
        // the overlap.
        return fateOf(prescribe([stop(uuid), tea({ scheduledDate: at(1), orderGroup })]))
      },
      OVERLAP,
      { storesEndsFirst: false },
    ],
    ...[true, false].map(
      (storesEndsFirst): Fact => [
        `is stored ${storesEndsFirst ? 'after' : 'before'} the stop of the same post`,
        async ({ prescribe, prescribeOne }) => {
          const { uuid } = await prescribeOne(tea({ dateActivated: at(-60) }))
          // The stop counts from now and the new tea starts a second later, so the two would fit.
          // Whether they are accepted depends on which of them is stored first.
          return fateOf(prescribe([stop(uuid), tea({ scheduledDate: at(1) })]))
        },
        storesEndsFirst ? TAKEN : OVERLAP,
        { storesEndsFirst },
      ],
    ),
  ],
}

// Each entry is a pair of a group's name and its facts; "%s" prints the name, and the facts become
// the rows of the inner table.
describe.each(Object.entries(FACTS))('%s', (_, facts) => {
  it.each(facts)('%s', async (_, request, answer, habits) => {
    // The client is made within the test, so each row starts with a server and a session of its
    // own, and rows don't depend on their order. Habits that are missing arrive as undefined and
    // fall back to the default of `aClient`.
    expect(await request(aClient(habits))).toEqual(answer)
  })
})
