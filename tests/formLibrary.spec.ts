/*
 * Tries the built form scripts in pages that hold no other part of the app. Two of these pages are
 * cut out of the documentation, so an example that stops working there fails here; the others are
 * written in the tests. Each test hands its HTML to `open`, which serves it together with the
 * built scripts and collects page errors, and then works the page by hand or asks it for values.
 * The order of the script tags matters and is itself tested.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from '@playwright/test'
import { builtFolder } from './buildFirst'
import { expect, test } from './sandbox'

/** The pages that the documentation offers to be copied. */
const [example = '', builder = ''] = [
  ...readFileSync('docs/form-library.md', 'utf8').matchAll(/```html\n([\s\S]*?)```/g),
].map(([, page = '']) => page)

const ADDRESS = 'https://builder.example/'

/** Opens a page that has nothing of ours but the built scripts, on an origin of its own. */
async function open(page: Page, html: string): Promise<string[]> {
  // The caller gets this very array while the listener goes on filling it, so a check at the end
  // of a test also covers errors raised long after the page was opened.
  const failures: string[] = []
  page.on('pageerror', failure => failures.push(failure.message))
  await page.route(`${ADDRESS}**`, (route, request) => {
    // No real server is needed: "/" gives the HTML, "/forms/react.js" is read from the built
    // folder, and a path such as "/favicon.ico" gets a 404.
    const path = new URL(request.url()).pathname
    if (path === '/') return route.fulfill({ contentType: 'text/html', body: html })
    return path.startsWith('/forms/')
      ? route.fulfill({ path: join(builtFolder(), path) })
      : route.fulfill({ status: 404 })
  })
  await page.goto(ADDRESS)
  return failures
}

test('the page of the documentation shows its form, takes what is entered and gives the observations', async ({
  page,
}) => {
  const failures = await open(page, example)
  const saved = async () => {
    await page.getByRole('button', { name: 'Save' }).click()
    return JSON.parse(await page.locator('#saved').innerText())
  }
  // With the pulse still empty, a save must give the error in place of observations.
  expect(await saved()).toEqual([[{ type: 'error', message: 'mandatory' }]])
  await page.getByLabel('Pulse (/min)').fill('72')
  const pain = page.getByRole('slider', { name: 'Pain' })
  await pain.fill('10')
  await expect(page.getByText('Call the doctor first')).toBeVisible()
  expect(await saved()).toEqual([[{ type: 'error', message: 'Call the doctor first' }]])
  await pain.fill('4')
  // The two values differ in type on purpose of the check: the typed pulse comes back as the
  // string '72', the slider's pain as the number 4.
  expect(await saved()).toMatchObject([
    { concept: { name: 'Pulse' }, formFieldPath: 'Vitals.1/1-0', value: '72' },
    { concept: { name: 'Pain' }, formFieldPath: 'Vitals.1/2-0', value: 4 },
  ])
  expect(failures).toEqual([])
})

test('the form builder of the documentation places controls, binds them to concepts and tries the form', async ({
  page,
}) => {
  // What is given is spread last and replaces a default: Pulse turns the datatype into Numeric,
  // while Vitals keeps N/A and only adds its members.
  const concept = (name: string, given: object) => ({
    uuid: name,
    name: { name },
    display: name,
    datatype: { name: 'N/A' },
    conceptClass: { name: 'Misc' },
    ...given,
  })
  const pulse = concept('Pulse', { datatype: { name: 'Numeric' }, units: '/min', hiAbsolute: 300 })
  const vitals = concept('Vitals', { set: true, setMembers: [pulse] })
  const failures = await open(page, builder)
  // Playwright asks the route registered last first. This one must therefore follow `open`, whose
  // own route covers the same origin and would answer the concept search with 404. The answer
  // ignores the search text, so both concepts come back each time and `bind` has to pick by exact
  // name.
  await page.route('**/openmrs/ws/rest/v1/concept?**', route => route.fulfill({ json: { results: [pulse, vitals] } }))
  const cells = page.locator('.grid > .form-builder-row > .form-builder-column')
  const drag = (text: string, cell: Locator) =>
    page
      .getByText(text, { exact: true })
      .dragTo(cell, { sourcePosition: { x: 6, y: 6 }, targetPosition: { x: 12, y: 3 } })
  const bind = async (type: string, name: string) => {
    await page.getByText(`Select ${type} Source`).click()
    await page.getByLabel('Concept').fill(name)
    await page.getByRole('option', { name, exact: true }).click()
    // Closes the search again.
    await page.getByText(name).first().click()
  }
  await drag('Section', cells.nth(1))
  await drag('Obs', page.locator('.obsGroup-controls .cell').first())
  await bind('Obs', 'Pulse')
  await drag('ObsGroup', cells.first())
  await bind('ObsGroup', 'Vitals')
  await drag('Obs', cells.last())
  await page.getByRole('button', { name: 'Fill in' }).click()
  const form = page.locator('#form')
  await expect(form.locator('legend')).toHaveText(['Vitals', 'Section'])
  // Pulse is there twice, once as the member of Vitals and once in the section. The legends show
  // Vitals first, so the last field is the section's. 301 is the first whole number above the
  // concept's hiAbsolute of 300.
  await form.getByLabel('Pulse (/min)').last().fill('301')
  await expect(form.getByText('Must be at most 300')).toBeVisible()
  expect(failures).toEqual([])
})

test('scripts of a form run before the call answers, the page keeps its own look, and controls may come later', async ({
  page,
}) => {
  // Months count from 0 in JavaScript, so this is 5 January, which en-GB writes as 05/01/2027.
  const script = "form => form.get('Remarks').setValue(new Date(2027, 0, 5).toLocaleDateString('en-GB'))"
  const definition = {
    name: 'Notes',
    version: '1',
    events: { onFormInit: script },
    controls: [
      {
        id: '1',
        type: 'obsControl',
        label: { type: 'label', value: 'Remarks' },
        properties: { location: { row: 0, column: 0 } },
        concept: { name: 'Remarks', uuid: 'remarks', datatype: 'Text' },
      },
    ],
  }
  const html = `<!doctype html>
    <style>html { font-size: 10px } .button { color: rgb(1, 2, 3) }</style><link rel="stylesheet" href="forms/icons.css">
    <script src="forms/react.js"></script><script src="forms/renderWithControls.js"></script>
    <div class="grid messages overlay"><button class="button fa fa-undo">Own</button></div><div id="own"></div><div id="notes"></div>
    <script>
      const show = () => renderWithControls(${JSON.stringify(definition)}, [], 'notes', false, 'patient', false, 'en', {})
      const bare = show()
      const before = [bare.getValue().observations[0].value, document.querySelector('textarea') === null]
      unMountForm(document.getElementById('notes'))
    </script>
    <script src="forms/formControls.js"></script><script src="forms/react.js"></script>
    <script>
      const Own = () => {
        const id = React.useId()
        return React.createElement('label', { htmlFor: id }, 'Name', React.createElement('input', { id }))
      }
      const root = ReactDOM.createRoot(document.getElementById('own'))
      ReactDOM.flushSync(() => root.render([1, 2, 3].map(key => React.createElement(Own, { key }))))
      show()
    </script>`
  const failures = await open(page, html)
  // Both parts were noted right after the first call, before formControls.js was loaded: the
  // script had already set its value, and no textarea was drawn yet. A top-level const of a
  // classic script can be read by name from `evaluate`.
  expect(await page.evaluate('before')).toEqual(['05/01/2027', true])
  await expect(page.getByLabel('Remarks')).toHaveValue('05/01/2027')
  const styleOf = (name: string) =>
    page.evaluate(selector => {
      const { color, fontSize, minHeight, position } = getComputedStyle(document.querySelector(selector) as Element)
      return { color, fontSize, minHeight, position }
    }, name)
  // The page's own button keeps its colour and gets no minimum height, though it shares its class
  // name with the form's styles; the same goes for the page's own overlay.
  expect(await styleOf('.button')).toMatchObject({ color: 'rgb(1, 2, 3)', minHeight: '0px' })
  expect(await styleOf('.overlay')).toMatchObject({ position: 'static' })
  // The page sets its root font size to 10px. A label sized in rem would shrink with it, so the
  // exact pixels show that the form doesn't depend on the host page.
  expect(await styleOf('.label-wrap > label')).toMatchObject({ fontSize: '14.8px' })
  // The page names no encoding.
  const icon = "getComputedStyle(document.querySelector('.fa-undo'), '::before').content"
  expect(await page.evaluate(icon)).toBe('"\uf0e2"')
  expect(failures).toEqual([])
})

test('a page is told what the library needs before each of its scripts', async ({ page }) => {
  const old = '<script>React = { version: "18" }; ReactDOM = { createRoot() {} }</script>'
  const [entry, controls, react] = ['renderWithControls', 'formControls', 'react'].map(
    name => `<script src="forms/${name}.js"></script>`,
  )
  expect(await open(page, `<!doctype html>${old}${entry}`)).toEqual([expect.stringContaining('needs React 19.2')])
  const failures = await open(page, `<!doctype html>${react}${controls}${entry}`)
  expect(failures).toEqual([expect.stringContaining('needs renderWithControls.js before')])
})
