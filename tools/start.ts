/** Builds the app and serves it with a small hospital of its own: `npm start -- --port 8080 --patients 200`. */
import { parseArgs } from 'node:util'
import { createServer } from '../sandbox/server'
import { buildAll } from './build'
import { servedFolders } from './servedFolders'

function wholeNumber(name: string, text: string, most: number): number {
  const value = Number(text)
  if (Number.isInteger(value) && value >= 0 && value <= most) return value
  console.error(`--${name} takes a whole number up to ${most}, not "${text}".`)
  process.exit(1)
}

const { values } = parseArgs({ options: { port: { type: 'string', default: '8080' }, patients: { type: 'string', default: '200' } } })
const port = wholeNumber('port', values.port, 65_535)
const patients = wholeNumber('patients', values.patients, 1_000_000)

const server = createServer({ patients, ...servedFolders('dist') })
const address = await server.listen(port).catch(({ code, message }: NodeJS.ErrnoException) => {
  console.error(code === 'EADDRINUSE' ? `Port ${port} is in use. Choose another one: npm start -- --port ${port + 1}` : message)
  process.exit(1)
})
await buildAll()
const onTablet = address.replace('localhost', 'tablet.localhost')

console.log(`
A small hospital with ${patients} patients is open.

  Browser app    ${address}/
  Tablet         ${onTablet}/android_asset/www/index.html
                 (any host name will do on its first page)
  Online client  ${address.replace('localhost', 'online.localhost')}/online/home/index.html
  All controls   ${address}/sandbox-pages/gallery/index.html
  Any form       ${address}/sandbox-pages/forms/index.html

  Accounts       nurse / Nurse123
                 doctor / Doctor123
                 visitor / Visitor123, then the one-time password 123456

Ctrl+C closes it.`)
