import { createHash } from 'node:crypto'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { createAdaptorServer } from '@hono/node-server'
import { type ErrorHandler, Hono } from 'hono'
import { cors } from 'hono/cors'
import { etag } from 'hono/etag'
import { Faults } from './control/faults'
import { inventoryOf } from './control/inventory'
import { Journal } from './control/journal'
import { controlRoutes, fromThisMachine } from './control/routes'
import { clock } from './hospital/dates'
import { readForms } from './hospital/forms'
import { Hospital, type HospitalOptions } from './hospital/hospital'
import { logPast } from './hospital/pastEvents'
import { type Environment, mount, Refusal } from './http/answers'
import { asksForPage, missingPage } from './http/missingPage'
import { nullLists } from './http/nullLists'
import { V1 } from './http/paths'
import { watch } from './http/watch'
import { areas } from './routes/areas'
import { configurationRoutes, languagesIn } from './routes/configuration'
import { deviceRoutes } from './routes/devices'
import { folderRoutes, tabletRoutes } from './routes/folders'
import { formRoutes } from './routes/forms'
import { patientRoutes } from './routes/patients'
import { openSession, refuseExpiredSession, requireSession, sandboxSessionRoutes } from './routes/session'

export interface ServerOptions extends HospitalOptions {
  /** How many patients one of the prepared files holds. */
  readonly patientsPerFile?: number
  /** The folder of the implementation's configuration. */
  readonly configuration?: string
  /** Folders to serve, by the address below which their files stand, such as "/online/". */
  readonly folders?: Readonly<Record<string, string>>
  /** The folder of the pages that are packaged for the tablet. */
  readonly tablet?: string
  /** Requests wait for it, as for an app that is still being built. */
  readonly opening?: Promise<unknown>
}

const sampleConfiguration = join(import.meta.dirname, '../../zanvik_config')

/** What devices keep and ask for again with the tag of their copy. */
const tagged = [
  ...['/zanvik_config/*', '/implementation_config/*', '/offlineMetadata.json', '/openmrs/module/addresshierarchy/*'],
  ...[
    'location',
    'concept',
    'ordertype',
    'relationshiptype',
    'personattributetype',
    'entitymapping',
    'idgen/*',
    'zanvikcore/config/*',
    'zanvikcore/sql/*',
  ].map(name => `${V1}/${name}`),
]

const answerFailure: ErrorHandler<Environment> = (error, request) => {
  if (error instanceof Refusal && error.status === 404 && asksForPage(request))
    return request.html(missingPage(request.req.path), 404)
  if (error instanceof Refusal) return request.json(error.body, error.status)
  console.error(error)
  return request.json({ error: { message: error.message, detail: '' } }, 500)
}

/** At once: the web's own digest goes through another thread, which takes longer than the work. */
const generateDigest = (body: Uint8Array) => new Uint8Array(createHash('sha1').update(body).digest()).buffer

/** A small hospital's server, for people who try the program and for tests. */
export function createServer(options: ServerOptions = {}) {
  const configuration = options.configuration ?? sampleConfiguration
  const hospital = new Hospital(options)
  hospital.offerLanguages(languagesIn(configuration))
  const forms = readForms(configuration)
  logPast(hospital, forms)
  const faults = new Faults()
  const journal = new Journal()
  const app = new Hono<Environment>()

  app.onError(answerFailure)
  app.use(async (_, next) => {
    await options.opening
    await next()
  })
  app.use('/sandbox/*', fromThisMachine)
  mount(app, controlRoutes(faults, journal))
  mount(app, { 'GET /sandbox/names': request => request.text(inventoryOf(hospital)) })
  mount(app, sandboxSessionRoutes(hospital))

  if (options.tablet) mount(app, tabletRoutes(options.tablet))

  app.use(cors({ origin: origin => origin, credentials: true, exposeHeaders: ['Date', 'ETag'] }))
  app.use(watch(journal, faults))
  for (const path of tagged) app.use(path, etag({ generateDigest }))
  mount(app, deviceRoutes())
  mount(app, configurationRoutes(configuration))

  app.use('/openmrs/*', async (request, next) => {
    await next()
    request.header('Date', clock.now().toUTCString())
  })
  app.use('/openmrs/*', refuseExpiredSession(hospital), requireSession(hospital), nullLists(hospital.habits))
  for (const routes of areas) mount(app, routes(hospital))
  mount(app, formRoutes(forms))
  mount(app, patientRoutes(hospital, options.patientsPerFile))

  mount(app, folderRoutes(options.folders ?? {}))

  const server = createAdaptorServer({ fetch: app.fetch })
  return {
    app,
    hospital,
    faults,
    journal,
    /** Logs somebody in without a request, and answers the cookie header that goes with their requests. */
    signIn(username = 'nurse'): string {
      const account = hospital.accounts.find(person => person.username === username)
      if (!account) throw new Error(`Nobody here is called ${username}`)
      return `JSESSIONID=${openSession(hospital, account)}`
    },
    /** Answers the address once the server takes requests; port 0 is any free one. */
    listen: (port = 0, host = '127.0.0.1') =>
      new Promise<string>((done, failed) => {
        server.once('error', failed)
        server.listen(port, host, () => done(`http://localhost:${(server.address() as AddressInfo).port}`))
      }),
    close: () =>
      new Promise<void>(done => {
        server.close(() => done())
        if ('closeAllConnections' in server) server.closeAllConnections()
      }),
  }
}

export type SandboxServer = ReturnType<typeof createServer>
