// @vitest-environment node
import { autorun } from 'mobx'
import { describe, expect, it } from 'vitest'
import { attributeTypes, identifierTypes } from '../../records/testRecords'
import { DateUtil } from '../../util/dates/dateUtil'
import { AttributeFormatter } from './attributeFormatter'
import { CreatePatientRequestMapper } from './createPatientRequestMapper'
import { Identifiers } from './identifiers'
import { Patient } from './patient'

const [hospital, village] = [
  { uuid: 's1', prefix: 'ZAN' },
  { uuid: 's2', prefix: 'VIL' },
]
/**
 * The national number has no sources and must be typed; the patient number has two and is the
 * primary one.
 */
const types = [
  { ...identifierTypes.nationalId, required: true },
  { ...identifierTypes.patientId, required: true, identifierSources: [hospital, village] },
]
/**
 * Months count from 0: this is 26 December 2026, and the ages and birth dates below are reckoned
 * from it.
 */
const now = new Date(2026, 11, 26, 9, 30)
/**
 * A birth date is reckoned from the years alone here. Months and days are put to the test through
 * the request mapper, which gets `now` itself.
 */
const age = {
  create: (years?: unknown, months?: unknown, days?: unknown) => ({ years, months, days }) as never,
  fromBirthDate: (birthDate: Date) => DateUtil.diffInYearsMonthsDays(birthDate, now),
  calculateBirthDate: ({ years }: { years?: number | string | null }) => DateUtil.subtractYears(now, years),
}
const identifiers = (identifierPrefix?: string) =>
  new Identifiers({
    patientConfiguration: { identifierTypes: types },
    preferences: { hasOldIdentifier: false, identifierPrefix },
  })
const aForm = (changes: object = {}) =>
  Object.assign(new Patient({ age, identifiers: identifiers() }).create(), { givenName: 'Meena', gender: 'F' }, changes)
const request = (changes: object = {}, configured: readonly { uuid: string; name: string; format?: string }[] = []) =>
  new CreatePatientRequestMapper(now).mapFromPatient(configured, aForm(changes))

describe('patient numbers', () => {
  it.each([
    ['VIL', village],
    ['XYZ', hospital],
    [undefined, hospital],
  ])('preselect the source with the prefix %s', (prefix, source) => {
    const { primaryIdentifier, extraIdentifiers } = identifiers(prefix).create()
    expect(primaryIdentifier).toMatchObject({
      selectedIdentifierSource: source,
      preferred: true,
      hasOldIdentifier: false,
    })
    expect(
      extraIdentifiers.map(({ identifierType, isIdentifierRequired }) => identifierType.name && isIdentifierRequired),
    ).toHaveLength(1)
  })

  it('are formed from source and number, and asked for only where the server makes none', () => {
    const { primaryIdentifier: own, extraIdentifiers } = identifiers().create()
    if (!own) throw new Error('No primary number')
    // Having sources frees the primary number from being required, even though its type says so.
    // With an old card it must be typed after all, as the next lines show.
    expect([own.isIdentifierRequired(), extraIdentifiers[0]?.isIdentifierRequired()]).toEqual([false, true])
    own.hasOldIdentifier = true
    own.registrationNumber = '200900'
    own.generate()
    expect([own.isIdentifierRequired(), own.identifier]).toEqual([true, 'ZAN200900'])
    // This number was never saved and has no `uuid`, so emptying it leaves null and doesn't void
    // it.
    own.registrationNumber = ''
    own.generate()
    expect(own).toMatchObject({ identifier: null, voided: false })
    own.clearRegistrationNumber()
    expect(own.toRecord()).toMatchObject({
      identifier: null,
      registrationNumber: null,
      identifierType: { uuid: identifierTypes.patientId.uuid },
    })
  })

  // A prefix in the typed text wins over the selected one, in capitals or not, and is written as
  // the source spells it. `1234` begins with neither ZAN nor VIL, so the selected `12` is put
  // before it and gives 121234.
  it.each([
    ['ZAN', 'ZAN200900', 'ZAN200900'],
    ['ZAN', 'zan200900', 'ZAN200900'],
    ['ZAN', 'VIL200900', 'VIL200900'],
    ['12', '1234', '121234'],
  ])('with the prefix %s are %s as scanned from a card or typed: %s', (prefix, registrationNumber, identifier) => {
    const own = identifiers().create().primaryIdentifier
    Object.assign(own ?? {}, { selectedIdentifierSource: { uuid: '', prefix }, registrationNumber })
    own?.generate()
    expect(own?.identifier).toBe(identifier)
  })

  it('are voided when a saved one is emptied', () => {
    const saved = {
      uuid: 'i1',
      identifier: 'ZAN1',
      identifierType: { uuid: identifierTypes.patientId.uuid },
      preferred: true,
    }
    const { primaryIdentifier, extraIdentifiers } = identifiers().mapIdentifiers([saved])
    expect(extraIdentifiers[0]?.uuid).toBeUndefined()
    // As the number has a `uuid`, `generate` only sets `voided` and leaves the old text in place.
    Object.assign(primaryIdentifier ?? {}, { registrationNumber: '' })
    primaryIdentifier?.generate()
    expect(primaryIdentifier).toMatchObject({ uuid: 'i1', identifier: 'ZAN1', voided: true })
  })
})

describe('the form of a patient', () => {
  it('keeps age and birth date in step, and shows attributes that come later', () => {
    const form = aForm({ birthdate: new Date(1992, 3, 17) })
    const seen: unknown[] = []
    // `autorun` runs at once, which gives the first entry, and again after a change to what it has
    // read. `occupation` isn't a field yet when it is first read, and its arrival is noticed
    // nevertheless.
    const end = autorun(() => seen.push([form.age?.years, form.occupation]))
    form.calculateAge()
    form.occupation = 'Farmer'
    end()
    expect(seen).toEqual([
      [undefined, undefined],
      [34, undefined],
      [34, 'Farmer'],
    ])
    form.age = { years: 2 }
    form.calculateBirthDate()
    expect(form.birthdate).toEqual(new Date(2024, 11, 26, 9, 30))
  })

  // Each part falls back to the ordinary name on its own, so the scripts may mix. Missing parts
  // leave no blanks behind.
  it('writes the name in the local script as far as it is known', () => {
    expect(aForm({ givenNameLocal: ' मीना ', middleName: 'Devi', familyName: 'Kumari' }).fullNameLocal()).toBe(
      'मीना Devi Kumari',
    )
    expect(aForm().fullNameLocal()).toBe('Meena')
  })
})

describe('the record that is saved', () => {
  it('holds what was entered, in the forms of the server', () => {
    const saved = request({
      familyName: 'Kumari',
      birthdate: new Date(1992, 3, 17),
      address: { cityVillage: 'Rampur ', country: null, population: 900 },
      deathDate: new Date(2026, 11, 25, 23, 30),
      causeOfDeath: { uuid: 'c1', display: 'Old age' },
      image: 'data:image/jpeg;base64,AAAA',
    })
    expect(saved.patient.person).toMatchObject({
      names: [{ givenName: 'Meena', display: 'Meena Kumari', preferred: false }],
      addresses: [{ cityVillage: 'Rampur', country: null }],
      birthtime: null,
      deathDate: '2026-12-25',
      causeOfDeath: 'c1',
    })
    expect(saved.patient.person.addresses?.[0]).not.toHaveProperty('population')
    // The offset depends on the time zone of the machine, so only its shape is checked.
    expect(saved.patient.person.birthdate).toMatch(/^1992-04-17T00:00:00\.000[+-]\d{4}$/)
    expect(saved.image).toBe('AAAA')
    // Nothing was typed, so the primary number goes out with its source and without a text. The
    // empty national number isn't sent at all.
    expect(saved.patient.identifiers).toEqual([
      expect.objectContaining({
        identifierSourceUuid: 's1',
        identifierPrefix: 'ZAN',
        identifier: undefined,
        identifierType: identifierTypes.patientId.uuid,
      }),
    ])
  })

  it('turns an age into a birth date, and leaves out what there is not', () => {
    const saved = request({ age: { years: '2', months: 1, days: 30 } })
    // Days go first: 30 back from 26 December is 26 November, one month less is 26 October, and
    // two years less is 2024. Taking the month first would end on 27 October.
    expect(saved.patient.person.birthdate).toMatch(/^2024-10-26T09:30/)
    expect(saved.patient.person).toMatchObject({ names: [{ display: 'Meena' }], causeOfDeath: '', deathDate: null })
    // The placeholder picture doesn't begin with `data`, so `getImageData` gives null and the
    // record has no photo.
    expect(saved).not.toHaveProperty('image')
    expect(request({ age: null }).patient.person.birthdate).toBeUndefined()
  })

  // 0 and false are values, whereas undefined, a blank text and a concept without `conceptUuid`
  // void the attribute. The text of a concept comes from the answer with the same `conceptId`:
  // `a1` gives Primary school, while `a9` has no answer and gives null. The marks of writing
  // direction around the copied phone number vanish, and its no-break space becomes a plain one.
  it.each([
    ['java.lang.Integer', 0, { value: '0' }],
    ['java.lang.Boolean', false, { value: 'false' }],
    ['java.lang.Boolean', undefined, { voided: true }],
    ['org.openmrs.util.AttributableDate', new Date(2026, 0, 31, 23), { value: '2026-01-31' }],
    ['org.openmrs.Concept', { conceptUuid: 'a1', value: {} }, { value: 'Primary school', hydratedObject: 'a1' }],
    ['org.openmrs.Concept', { conceptUuid: 'a9' }, { value: null, hydratedObject: 'a9' }],
    ['org.openmrs.Concept', { conceptUuid: null }, { voided: true }],
    ['org.openmrs.Location', { uuid: 'l1', display: 'Rampur Health Post' }, { value: 'l1' }],
    ['java.lang.String', 'Farmer ', { value: 'Farmer' }],
    ['java.lang.String', ' ', { voided: true }],
    // As it was copied from a list of contacts.
    ['java.lang.String', '\u202a+977\u00a0980\u202c', { value: '+977 980' }],
  ])('writes a %s of %j as %j', (format, value, expected) => {
    const type = { ...attributeTypes.education, format, answers: [{ conceptId: 'a1', description: 'Primary school' }] }
    expect(new AttributeFormatter().getMrsAttributes({ education: value }, [type])).toEqual([
      { attributeType: { uuid: type.uuid }, ...expected },
    ])
    // A name that the form lacks altogether gives the bare type, without `voided`, unlike one that
    // is there with undefined.
    expect(new AttributeFormatter().getMrsAttributes({}, [type])).toEqual([{ attributeType: { uuid: type.uuid } }])
  })
})
