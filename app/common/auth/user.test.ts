// @vitest-environment node
import { expect, it } from 'vitest'
import { basicCredentials } from './login/basicCredentials'
import { User } from './user'

const patient = (uuid: string) => ({ uuid, name: `Patient ${uuid}`, identifier: `GAN${uuid}` })
/**
 * Has neither a person nor userProperties, so a user made from it alone depends on the defaults of
 * the constructor.
 */
const record = { uuid: 'u', username: 'nurse', privileges: [{ name: 'app:home' }] }

// An empty text has to be read as no names, since splitting it would give one empty name. The
// patients are JSON, so their empty list is "[]".
it('begins with empty lists, which the server takes as texts', () => {
  const user = new User(record, 'OPD')
  expect([user.favouriteObsTemplates, user.favouriteWards, user.recentlyViewedPatients]).toEqual([[], [], []])
  expect(user.toContract().userProperties).toEqual({
    favouriteObsTemplates: '',
    favouriteWards: '',
    recentlyViewedPatients: '[]',
  })
})

// In turn: no properties at all, a list cut off in the middle so that parsing throws, and valid
// JSON that is not an array. Each leaves an empty list to which a patient can be added.
it.each(['null', '{"recentlyViewedPatients":"[{\\"uuid\\":\\"1"}', '{"recentlyViewedPatients":"{}"}'])(
  'can work with the properties %s',
  properties => {
    const user = new User({ ...record, userProperties: JSON.parse(properties) })
    user.addToRecentlyViewed(patient('1'))
    expect(user.recentlyViewedPatients).toEqual([patient('1')])
  },
)

it('keeps favourites and the chosen language', () => {
  const user = new User({
    ...record,
    userProperties: { favouriteObsTemplates: 'Vitals###History', favouriteWards: 'Ward 7', theme: 'dark' },
  })
  user.toggleFavoriteObsTemplate('Vitals')
  // The comma shows that only "###" separates names: "Birth, Plan" stays one favourite, and the
  // text becomes "History###Birth, Plan".
  user.toggleFavoriteObsTemplate('Birth, Plan')
  user.toggleFavoriteWard('Ward 7')
  user.toggleFavoriteWard('Ward 8')
  user.addDefaultLocale('fr')
  expect([user.isFavouriteObsTemplate('Vitals'), user.isFavouriteObsTemplate('History')]).toEqual([false, true])
  expect([user.isFavouriteWard('Ward 7'), user.isFavouriteWard('Ward 8')]).toEqual([false, true])
  expect(user.toContract().userProperties).toMatchObject({
    favouriteObsTemplates: 'History###Birth, Plan',
    favouriteWards: 'Ward 8',
    defaultLocale: 'fr',
    theme: 'dark',
  })
})

it('goes to the server whole, as a copy', () => {
  // A field that User does not declare; it must survive the way through the constructor and back
  // to the server.
  const systemId = { systemId: '17-4' }
  const user = new User({ ...record, ...systemId }, 'OPD')
  const copy = user.toContract()
  expect(copy).toEqual({ ...record, ...systemId, currentLocation: 'OPD', userProperties: expect.any(Object) })
  // Changes the copy in depth, which a shallow copy would pass on to the user's own privileges.
  Object.assign(copy.privileges?.[0] ?? {}, { name: 'changed' })
  expect(user.privileges).toEqual(record.privileges)
})

it('lists the patients seen last, newest first, each once', () => {
  const user = new User({
    ...record,
    userProperties: { recentlyViewedPatients: JSON.stringify(['1', '2', '3'].map(patient)) },
  })
  const seen = () => user.recentlyViewedPatients.map(({ uuid }) => uuid).join('')
  // Patient 2 is known, so 123 stays. Patient 4 is new and goes first, and the maximum of 3 drops
  // patient 3: 412. Without a maximum nothing is dropped: 5412.
  user.addToRecentlyViewed(patient('2'), 3)
  expect(seen()).toBe('123')
  user.addToRecentlyViewed(patient('4'), 3)
  expect(seen()).toBe('412')
  user.addToRecentlyViewed(patient('5'))
  expect(seen()).toBe('5412')
  user.addToRecentlyViewed({ ...patient('4'), identifier: 'ZAN4' })
  expect([seen(), user.recentlyViewedPatients[1]]).toEqual(['5412', { ...patient('4'), identifier: 'ZAN4' }])
})

// A colon inside the password stays as it is, and an empty or absent one-time password adds no
// colon at the end. The accented and Devanagari letters must be encoded as UTF-8, as Buffer does
// by default.
it.each([
  [['nurse', 'a:b', ''], 'nurse:a:b'],
  [['nurse', 'été', '123456'], 'nurse:été:123456'],
  [['नर्स', 'pw', undefined], 'नर्स:pw'],
] as const)('sends the credentials %j as %s', ([username, password, oneTimePassword], text) => {
  expect(basicCredentials({ username, password, oneTimePassword })).toBe(
    `Basic ${Buffer.from(text).toString('base64')}`,
  )
})
