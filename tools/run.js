/**
 * Runs one of the project's TypeScript tools by name, after installing what is missing: `node tools/run.js start --port
 * 8080`.
 */
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'

const root = dirname(dirname(fileURLToPath(import.meta.url)))
const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19))
  fail(`Node.js 20.19 or later is needed; this is ${process.versions.node}.`)

process.chdir(root)
if (!isInstalled()) install()
const [tool = '', ...options] = process.argv.slice(2)
const loader = pathToFileURL(join(root, 'node_modules/tsx/dist/loader.mjs')).href
const running = spawn(process.execPath, ['--import', loader, join('tools', `${tool}.ts`), ...options], {
  stdio: 'inherit',
})
running.on('exit', status => process.exit(status ?? 1))
// Whoever ends this process means the tool: a server left behind would keep its port.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => running.kill(signal))

/** The packages that npm notes as installed are those that the lock file asks for. */
function isInstalled() {
  const installed = 'node_modules/.package-lock.json'
  if (!existsSync(installed)) return false
  const packagesOf = file => JSON.parse(readFileSync(file, 'utf8')).packages
  const present = packagesOf(installed)
  const required = Object.entries(packagesOf('package-lock.json')).filter(([path, { optional }]) => path && !optional)
  return required.every(([path, { version }]) => present[path]?.version === version)
}

function install() {
  console.log('Installing packages …')
  const options = ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error']
  const { status } = spawnSync('npm', options, { stdio: 'inherit', shell: process.platform === 'win32' })
  if (status !== 0) fail('The packages could not be installed. Check the connection and try again.')
}

function fail(reason) {
  console.error(reason)
  process.exit(1)
}
