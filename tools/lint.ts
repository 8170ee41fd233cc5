/** Types, style and the direction of imports, all of them even when the first has something to say. */
import { spawnSync } from 'node:child_process'
import { findObjections } from './checks/layers'

const run = (command: string, ...options: string[]) =>
  spawnSync(process.execPath, [command, ...options], { stdio: 'inherit' }).status === 0

const objections = findObjections()
for (const line of objections) console.error(line)
const checks = [
  run('node_modules/typescript/bin/tsc'),
  run('node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings'),
  objections.length === 0,
]
process.exit(checks.every(Boolean) ? 0 : 1)
