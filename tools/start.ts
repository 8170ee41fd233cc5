/** Builds the app and serves it with a small hospital of its own: `npm start -- --port 8080 --patients 200`. */
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { BrokenFile } from '../app/common/util/brokenFile'
import { createServer, type ServerOptions } from '../sandbox/server'
import { addCases, cases } from '../sandbox/server/hospital/cases'
import { buildAll } from './build'
import { newRemarks } from './configurationRemarks'
import { servedFolders } from './servedFolders'

function fail(reason: string): never {
  console.error(reason)
  process.exit(1)
}

function readOptions() {
  try {
    return parseArgs({
      options: {
        port: { type: 'string', default: '8080' },
        patients: { type: 'string', default: '200' },
        configuration: { type: 'string', default: 'zanvik_config' },
      },
    }).values
  } catch {
    return fail('The options are: npm start -- --port 8080 --patients 200 --configuration zanvik_config')
  }
}

function wholeNumber(name: string, text: string, most: number): number {
  return /^\d+$/.test(text) && Number(text) <= most
    ? Number(text)
    : fail(`--${name} takes a whole number up to ${most}, not "${text}".`)
}

/** Forms are read at once, other files when they are asked for. */
function openServer(options: ServerOptions) {
  try {
    return createServer(options)
  } catch (failure) {
    if (failure instanceof BrokenFile) return fail(String(failure))
    throw failure
  }
}

const options = readOptions()
const configuration = resolve(options.configuration)
if (!existsSync(join(configuration, 'openmrs/apps'))) fail(`${options.configuration} has no folder openmrs/apps.`)
const port = wholeNumber('port', options.port, 65_535)
const patients = wholeNumber('patients', options.patients, 1_000_000)

let open = () => {}
const opening = new Promise<void>(done => {
  open = done
})
// The port comes before the build, which would take the files from under a sandbox that is already running.
const server = openServer({ patients, configuration, opening, ...servedFolders('dist') })
addCases(server.hospital)
const address = await server
  .listen(port)
  .catch(({ code, message }: NodeJS.ErrnoException) =>
    fail(
      code === 'EADDRINUSE'
        ? `Port ${port} is in use: choose another, as in "npm start -- --port ${port + 1}".`
        : message,
    ),
  )
console.log('Building the app …')
await buildAll()
open()
const onTablet = address.replace('localhost', 'tablet.localhost')
const named = Object.values(cases).map(({ person, about }) => `${person.givenName} ${person.familyName}, ${about}`)

console.log(`
A small hospital with ${patients} patients is open.

  Browser app    ${address}/
  Tablet         ${onTablet}/android_asset/www/index.html
                 (any host name will do on its first page)
  Online client  ${address.replace('localhost', 'online.localhost')}/online/home/index.html
  All controls   ${address}/sandbox-pages/gallery/index.html
  Any form       ${address}/sandbox-pages/forms/index.html
  Form designer  ${address}/sandbox-pages/designer/index.html
  Its names      ${address}/sandbox/names
                 (concepts, attributes, queries and more that a configuration may name)

  Accounts       nurse / Nurse123
                 doctor / Doctor123
                 clerk / Clerk123
                 visitor / Visitor123, then the one-time password 123456

  Full records   ${named.join(`\n${' '.repeat(17)}`)}

Ctrl+C closes it.
`)
const remarks = newRemarks(configuration)
const remark = () => {
  for (const text of remarks()) console.warn(text)
}
remark()
setInterval(remark, 1000)
