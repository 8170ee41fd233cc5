import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Request } from './answers'

const LOOK = ['base.css', 'layout.css', 'controls.css'].map(name =>
  join(import.meta.dirname, '../../../app/common/ui/styles', name),
)

/** Where the tablet's and the online client's pages stand. All others are the browser app's. */
const BUILDS = ['/android_asset/www/', '/online/']

/** A person has opened the address, not a program. */
export const asksForPage = (request: Request): boolean => request.req.header('Accept')?.startsWith('text/html') ?? false

/** Says that there is no such page, and leads back to the launcher of the same build. */
export const missingPage = (path: string): string => `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width">
    <link rel="icon" href="data:,">
    <title>Page not found</title>
    <style>${LOOK.map(file => readFileSync(file, 'utf8')).join('')}</style>
  </head>
  <body>
    <main class="alone">
      <section class="card">
        <div class="in stack">
          <h1>Page not found</h1>
          <p>This version of the app has no page at this address. Nothing has been changed or lost.</p>
          <a class="button main" href="${BUILDS.find(build => path.startsWith(build)) ?? '/'}home/index.html">Back to the launcher</a>
        </div>
      </section>
    </main>
  </body>
</html>`
