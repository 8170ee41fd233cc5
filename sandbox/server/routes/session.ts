/*
 * Handles logging in and out and guards the other routes by session. The hospital holds the shared
 * state: sessions maps a cookie's identifier to an account, visitors holds identifiers given out
 * without an account, and oneTimePasswords keeps one object per account between requests. A login
 * checks the password, then a one-time password where the account has one, and start then opens
 * the session and sets the cookie. The two middlewares read that cookie: one turns down
 * identifiers nobody knows, the other passes the account on to the handlers.
 */
import { randomUUID } from 'node:crypto'
import type { MiddlewareHandler } from 'hono'
import { deleteCookie, getCookie, setCookie } from 'hono/cookie'
import { type Account, accountNamed } from '../hospital/accounts'
import type { Hospital } from '../hospital/hospital'
import { OneTimePassword } from '../hospital/oneTimePassword'
import { type Environment, Refusal, type Request, type Routes } from '../http/answers'
import { V1 } from '../http/paths'

const cookie = 'JSESSIONID'

/** What may be read without a login, as methods and paths. */
const open = [
  /^\w+ \/openmrs\/ws\/rest\/v1\/session$/,
  /^GET \/openmrs\/ws\/rest\/v1\/location$/,
  /^GET \/openmrs\/ws\/rest\/v1\/zanvikcore\/sql\/globalproperty$/,
]

/** User name, password and one-time password, each up to the next colon. */
function credentials(request: Request): readonly (string | undefined)[] {
  // The text "a:b:c" gives three parts and "a:b" two. The missing third part is what logInWithCode
  // takes as "no code sent yet". Any other scheme gives an empty list, so the user name is
  // undefined.
  const [scheme, encoded = ''] = (request.req.header('Authorization') ?? '').split(' ')
  return scheme === 'Basic' ? Buffer.from(encoded, 'base64').toString('utf8').split(':') : []
}

/**
 * A random uuid without its four hyphens, which leaves 32 characters.
 */
const newIdentifier = () => randomUUID().replaceAll('-', '').toUpperCase()

/** Begins a session and answers its identifier. */
export function openSession(hospital: Hospital, account: Account): string {
  // Sets no cookie; the caller has to hand the identifier to the client.
  const id = newIdentifier()
  hospital.sessions.set(id, account)
  return id
}

function start(hospital: Hospital, request: Request, account: Account): Response {
  const id = openSession(hospital, account)
  setCookie(request, cookie, id, { path: '/openmrs', httpOnly: true })
  // An empty user name also falls through to the system id, which ?? would not do.
  const display = account.username || account.systemId
  return request.json({ sessionId: id, authenticated: true, user: { uuid: account.uuid, display } })
}

function logIn(hospital: Hospital, request: Request): Response {
  const [username, password, code] = credentials(request)
  // Without a user name this is a question, not a login: it tells whether the cookie belongs to a
  // running session.
  if (!username) return request.json({ authenticated: hospital.sessions.has(getCookie(request, cookie) ?? '') })
  const account = accountNamed(hospital.accounts, username)
  // A failed login still has status 200, so the client must read authenticated from the body.
  if (!account || password !== account.password) return request.json({ authenticated: false })
  return account.oneTimePassword ? logInWithCode(hospital, request, account, code) : start(hospital, request, account)
}

function logInWithCode(hospital: Hospital, request: Request, account: Account, code: string | undefined): Response {
  // Comes before any look at the code: a request to resend is answered with the status that resend
  // returns, even when it carries a code.
  if (request.req.query('resendOTP') === 'true')
    return request.body(null, oneTimePasswordOf(hospital, account).resend())
  // The password was right but no code came with it. A new one-time password replaces the stored
  // one, and 204 tells the client to ask for the code.
  if (code === undefined) {
    hospital.oneTimePasswords.set(account.uuid, new OneTimePassword(account.oneTimePassword ?? ''))
    return request.body(null, 204)
  }
  const status = oneTimePasswordOf(hospital, account).check(code)
  return status === 200
    ? start(hospital, request, account)
    : request.json({ error: { message: 'One-time password refused' } }, status)
}

/**
 * Stores what it had to create, so that later calls get the same object back. With a new object
 * per request, tries and resends could not add up to a refusal.
 */
function oneTimePasswordOf(hospital: Hospital, account: Account): OneTimePassword {
  const known = hospital.oneTimePasswords.get(account.uuid) ?? new OneTimePassword(account.oneTimePassword ?? '')
  hospital.oneTimePasswords.set(account.uuid, known)
  return known
}

export const sessionRoutes = (hospital: Hospital): Routes => ({
  [`GET ${V1}/session`]: request => logIn(hospital, request),
  [`DELETE ${V1}/session`]: request => {
    hospital.sessions.delete(getCookie(request, cookie) ?? '')
    // The path must be the one the cookie was set with, or the browser keeps the cookie.
    deleteCookie(request, cookie, { path: '/openmrs' })
    return request.body(null, 204)
  },
})

/** The sandbox's own pages have no login screen: they work as the nurse. */
export const sandboxSessionRoutes = (hospital: Hospital): Routes => ({
  'POST /sandbox/session': request => {
    const nurse = hospital.accounts.find(({ username }) => username === 'nurse')
    return nurse && start(hospital, request, nurse)
  },
})

/**
 * Turns down whatever comes with the cookie of a session that has ended, also what needs no login, and gives a new
 * cookie: the same request works the second time.
 */
export const refuseExpiredSession =
  (hospital: Hospital): MiddlewareHandler<Environment> =>
  async (request, next) => {
    const id = getCookie(request, cookie)
    // No cookie at all is no expired session, so such a request goes on. Known visitors pass too,
    // though they have no account.
    if (id === undefined || hospital.sessions.has(id) || hospital.visitors.has(id)) return next()
    const visitor = newIdentifier()
    // Remembering the identifier is what lets the repeated request through. It is not in sessions,
    // so requireSession still answers 401 for paths outside the open list.
    hospital.visitors.add(visitor)
    setCookie(request, cookie, visitor, { path: '/openmrs', httpOnly: true })
    const status = hospital.habits.refusesExpiredSessionWith
    const title = `HTTP Status ${status} - Session timed out`
    return request.html(`<html><head><title>${title}</title></head><body><h1>${title}</h1></body></html>`, status)
  }

/** Lets in who has a session; what stands in the open list needs none. */
export const requireSession =
  (hospital: Hospital): MiddlewareHandler<Environment> =>
  async (request, next) => {
    const user = hospital.sessions.get(getCookie(request, cookie) ?? '')
    // Handlers read the account with request.get('user'). On an open path without a session it
    // stays unset.
    if (user) request.set('user', user)
    else if (!open.some(known => known.test(`${request.req.method} ${request.req.path}`)))
      throw new Refusal(401, 'User is not logged in')
    await next()
  }
