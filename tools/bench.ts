/** Runs one measurement: `npm run bench -- NAME`. */
import { existsSync, readdirSync } from 'node:fs'

const [name = '', ...options] = process.argv.slice(2)
const file = `bench/${name.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase())}.ts`
if (!name || !existsSync(file)) {
  const names = readdirSync('bench').map(entry => entry.replace(/\.ts$/, ''))
  console.error(`There is no measurement "${name}". There are: ${names.join(', ')}`)
  process.exit(1)
}
const { run } = (await import(`../${file}`)) as { run(options: readonly string[]): Promise<void> }
await run(options)
process.exit(0)
