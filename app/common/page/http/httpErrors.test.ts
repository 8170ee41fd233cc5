// @vitest-environment node
import { expect, it } from 'vitest'
import { buildConstants } from '../../util/constants/constants'
import { PageEvents } from '../pageEvents'
import { HttpFailure } from './http'
import { reportHttpFailures } from './httpErrors'

/**
 * `detail` stands beside the message as a decoy: `serverMessage` reads only `message`,
 * `globalErrors` and `fieldErrors`, so no expected text contains it.
 */
const withMessage = (message: string) => ({ error: { message, detail: 'at org.openmrs…' } })
const UNEXPECTED = 'There was an unexpected issue on the server. Please try again'
const TIMED_OUT = 'HTTP Status 403 - Session timed out'
/**
 * Not a text of the page but a mark that the login listener puts into `told`, so that one list
 * records both kinds of event.
 */
const LOGIN = 'login required'

// An `undefined` outcome means that the page is told nothing. For 409 and 500 the text is cut
// after its first colon and trimmed, so "Plain: with: colons " gives "with: colons". "Duplicate
// identifier: ZAN100234" leaves "ZAN100234", which has no space and so doesn't count as a
// sentence; the general text for 409 takes its place. Rows without a `url` get an address that
// isn't among the optional files, which is why a bare 404 is reported.
it.each<[status: number, data: unknown, outcome: string | undefined, url?: string]>([
  [500, withMessage('APIException: Drug is retired'), 'Drug is retired'],
  [500, withMessage('Plain: with: colons '), 'with: colons'],
  [500, '', UNEXPECTED],
  [500, withMessage('[null]'), UNEXPECTED],
  [500, withMessage('java.lang.NullPointerException'), UNEXPECTED],
  [500, withMessage('<html xmlns="http://www.w3.org/1999/xhtml"> Out of memory'), UNEXPECTED],
  [
    500,
    withMessage(
      'APIException: Cannot have more than one active order for the same orderable and care setting at same time',
    ),
    undefined,
  ],
  [400, withMessage('[Order.cannot.have.more.than.one]'), undefined],
  [409, withMessage('Duplicate: that identifier exists'), 'that identifier exists'],
  [409, null, 'Duplicate entry error'],
  [409, withMessage('Duplicate identifier: ZAN100234'), 'Duplicate entry error'],
  [0, '', 'Could not connect to the server. Please check your connection and try again'],
  [400, withMessage('ValidationException: Bad date'), 'ValidationException: Bad date'],
  [400, { localizedMessage: 'Mauvaise date' }, 'Mauvaise date'],
  [400, {}, 'Could not connect to the server. Please check your connection and try again'],
  [403, withMessage('Privileges required: Add Visits'), 'Privileges required: Add Visits'],
  [403, '<html>nginx</html>', UNEXPECTED],
  [403, TIMED_OUT, LOGIN],
  [403, `<html>${TIMED_OUT} since 10:20</html>`, LOGIN],
  [403, withMessage(TIMED_OUT), LOGIN],
  [401, withMessage('Wrong password'), LOGIN],
  [404, '', 'The requested information does not exist'],
  [404, '', undefined, '/implementation_config/openmrs/apps/home/app.json'],
  [404, '', undefined, '../i18n/home/locale_fr.json'],
  [405, withMessage('x'), UNEXPECTED],
  [503, withMessage('x: y'), undefined],
  [
    400,
    {
      error: {
        message: 'Invalid Submission',
        globalErrors: [{ code: '', message: 'No identifier' }],
        fieldErrors: { gender: [{ code: '', message: 'No gender' }] },
      },
    },
    'No identifier No gender',
  ],
  [-1, undefined, undefined],
])(
  'a failure with status %s and body %j tells the page: %s',
  (status, data, outcome, url = '/openmrs/ws/rest/v1/visit') => {
    const pageEvents = new PageEvents()
    const told: string[] = []
    pageEvents.on('event:serverError', text => told.push(text))
    pageEvents.on('event:auth-loginRequired', () => told.push(LOGIN))
    // Does nothing until `reportHttpFailures` registers its listener through `onFailure`; from
    // then on, calling `fail` plays the part of a failing request.
    let fail = (_: HttpFailure, _about?: string) => {}
    const onFailure = (listener: typeof fail) => {
      fail = listener
      return () => {}
    }
    // The marks show what went through translation: a text without a name is passed on as it is,
    // and one with a name is translated before the name goes in front.
    const $zanvikTranslate = { translate: (key: string) => `«${key}»` }
    const constants = buildConstants({ getItem: () => null })
    reportHttpFailures({ $zanvikTranslate, constants, http: { onFailure }, pageEvents })
    fail(new HttpFailure(status, data, url))
    // The same failure again, now with the name of whom it is about, so each row checks both forms
    // of the message.
    fail(new HttpFailure(status, data, url), 'Sanu Bohara')
    // The login event carries no text, so a name makes no difference to it.
    const named = outcome === LOGIN ? LOGIN : `Sanu Bohara: «${outcome}»`
    expect(told).toEqual(outcome === undefined ? [] : [outcome, named])
  },
)
