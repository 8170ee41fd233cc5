/*
 * Starts the server from the command line, on port 8080 with 200 patients unless the options say
 * otherwise.
 */
import { parseArgs } from 'node:util'
import { createServer } from './index'

const { values } = parseArgs({ options: { port: { type: 'string', default: '8080' }, patients: { type: 'string', default: '200' } } })
const address = await createServer({ patients: Number(values.patients) }).listen(Number(values.port))
console.log(`The hospital's server answers at ${address}`)
