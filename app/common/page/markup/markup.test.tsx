/*
 * Draws small configured templates into a test DOM and compares what stands there with what was
 * written. Most cases go through a shared `markup` with one filter and one widget, and read back
 * the HTML that `drawMarkup` leads to. The cases on print layouts and misspelt names build a
 * `Markup` of their own, because fields, own paths and files set on the shared one would reach the
 * other tests. Those render inside a `ServicesContext` with a mocked `configFaults`, since faults
 * are told from an effect and not by the drawing itself.
 */
import { act, render } from '@testing-library/react'
import { runInAction } from 'mobx'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import type { Http } from '../http/http'
import { model } from '../model'
import { ServicesContext } from '../screen'
import { CompileHtml, drawLayout, drawMarkup } from './drawing'
import { Markup } from './markup'

const markup = new Markup({ http: { get: vi.fn() } })
markup.registerFilters({ upper: (value: string) => value.toUpperCase() })
markup.registerWidget('zk-label', ({ patientUuid, config }: { patientUuid: string; config: { title: string } }) => (
  <b>
    {config.title}: {patientUuid}
  </b>
))

/**
 * The result includes the wrapping `<div>`, so expected texts either carry it or cut it off.
 */
const draw = (template: string, values = {}) =>
  render(<div>{drawMarkup(markup, template, values)}</div>).container.innerHTML

describe('configured markup', () => {
  it('shows values as text, through filters, and never as markup', () => {
    // Put in as it stands, this value would close the `title` attribute and open a picture. It has
    // to come back whole from both the attribute and the text, while `missing.field` adds nothing.
    const name = '"><img src=x>'
    const { container } = render(
      <div>{drawMarkup(markup, '<p title="{{ name }}">{{ name | upper }}{{ missing.field }}</p>', { name })}</div>,
    )
    expect(container.querySelector('p')?.title).toBe(name)
    expect(container.textContent).toBe(name.toUpperCase())
  })

  it.each([
    ['of the server', { uuid: 'a-1', display: 'Farmer <1 ha' }, 'Farmer &lt;1 ha'],
    ['of a form', { conceptUuid: 'a-1', value: { conceptId: 'a-1', description: 'Farmer' } }, 'Farmer'],
    ['of a visit', [{ uuid: 'a-1', name: 'Family', shortName: null }], 'Family'],
  ])('shows the name of a coded answer %s', (_, answer, text) => {
    expect(draw('{{ answer }}', { answer })).toBe(`<div>${text}</div>`)
  })

  it.each([
    ['dd/MM/yyyy', 'en', '05/03/2016'],
    ['d.M.y', 'en', '5.3.2016'],
    ["EEE d 'of' MMMM yy, h:mm a", 'en', 'Sat 5 of March 16, 2:07 PM'],
    ['EEEE d MMMM', 'fr', 'samedi 5 mars'],
  ])('writes dates by the pattern %s in the language %s', (pattern, language, text) => {
    // The language is read from the document, which the tests share, so it is put back even when
    // the expectation fails.
    document.documentElement.lang = language
    onTestFinished(() => document.documentElement.setAttribute('lang', 'en'))
    // Months count from 0, so 2 is March. The pattern is rewritten first: `EEE d 'of' MMMM yy,
    // h:mm a` becomes `ddd D [of] MMMM YY, h:mm A`, where the brackets keep the quoted word from
    // being read as pattern letters.
    expect(draw(`{{ day | date: "${pattern}" }}`, { day: new Date(2016, 2, 5, 14, 7) })).toBe(`<div>${text}</div>`)
  })

  it('makes widgets of the elements named like them, with paths and JSON as inputs', () => {
    // `patient.uuid` is no JSON, so it is followed as a path, because `patient` is among the
    // values. `config` parses as JSON and arrives as an object.
    const html = draw(
      `<section><zk-label patient-uuid="patient.uuid" config='{"title":"Vitals"}'></zk-label></section>`,
      { patient: { uuid: 'p-1' } },
    )
    expect(html).toContain('<b>Vitals: p-1</b>')
  })

  it('has one widget by a name, whatever is registered first', () => {
    // Registering the same component again is accepted. A different one throws before the map is
    // changed, so the shared `markup` keeps its label for the tests that follow.
    const known = markup.widgets.get('zk-label')
    if (known) markup.registerWidget('zk-label', known.Widget)
    expect(() => markup.registerWidget('zk-label', () => <i />)).toThrow('zk-label')
  })

  // An element that isn't allowed vanishes but its content stays, as with the button of the form;
  // a script or an iframe loses its content too. A given `rel` is dropped from a link, and
  // `noopener` is added only where there is a `target`. A picture's `name` goes because browsers
  // make named pictures properties of the document, where `cookie` would hide the real one.
  it.each([
    [
      '<i onclick="steal()">a</i><script>steal()</script><iframe srcdoc="<script>steal()</script>"></iframe>',
      '<i>a</i>',
    ],
    [
      '<svg><a><set attributeName="href" to="javascript:steal()"/><text>a</text></a></svg>',
      '<svg><a><text>a</text></a></svg>',
    ],
    ['<svg><a xlink:href="javascript:steal()"></a><use href="data:image/svg+xml,x"/></svg>', '<svg><a></a></svg>'],
    ['<a href="javascript:steal()">a</a><a href="#/search" rel="opener">b</a>', '<a>a</a><a href="#/search">b</a>'],
    ['<form action="//x.example"><button formaction="javascript:steal()">a</button></form>', '<button>a</button>'],
    [
      '<a href="#/search" target="results" rel="opener">a</a>',
      '<a href="#/search" target="results" rel="noopener">a</a>',
    ],
    ['<img name="cookie" alt="a"><link rel="modulepreload" href="a.js">', '<img alt="a">'],
  ])('runs nothing in the page: %s', (template, drawn) => {
    expect(draw(template).slice('<div>'.length, -'</div>'.length)).toEqual(drawn)
  })

  it.each(['svg', 'math'])('makes no elements of a value in a style under <%s>, nor does a print', element => {
    const template = `<${element}><style>{{ name }}</style></${element}>`
    const { container } = render(<div>{drawMarkup(markup, template, { name: '</style><img src=x>' })}</div>)
    // Parsing the drawn HTML a second time does what a print does. It holds because `<` before a
    // letter or slash is written as `\3c `, so the value's `</style>` can't end the style.
    const printed = Object.assign(document.createElement('div'), { innerHTML: container.innerHTML })
    expect([container.querySelector('img'), printed.querySelector('img')]).toEqual([null, null])
  })

  it('draws tables, styles, pictures and drawings as they are written', () => {
    // The backslashes join the lines without a break, which lets the result be compared exactly.
    // `tbody` is written out because an HTML parser would add it.
    const template = `<style>td > b { color: red }</style><table class="card" cellpadding="2"><tbody><tr>\
<td colspan="2" style="color: red;" data-code="7"><img alt="" src="data:image/png;base64,eA=="><br></td></tr></tbody></table>\
<svg viewBox="0 0 9 9"><path d="M0 0" stroke-width="2"></path></svg>`
    expect(draw(template)).toBe(`<div>${template}</div>`)
  })

  // Each row grows in another way: one range, 9999 × 9999 × 9999 rounds, a text of 2^27 characters
  // after 27 doublings, and 60000 elements.
  it.each([
    ['makes a huge list', '{% for i in (1..999999999) %}{% endfor %}'],
    [
      'loops for long',
      '{% assign all = (1..9999) %}{% for a in all %}{% for b in all %}{% for c in all %}{% endfor %}{% endfor %}{% endfor %}',
    ],
    [
      'doubles a text',
      '{% assign a = "x" %}{% for i in (1..27) %}{% capture a %}{{ a | raw }}{{ a | raw }}{% endcapture %}{% endfor %}{{ a | raw }}',
    ],
    ['writes too many elements', '{% for i in (1..60000) %}<br>{% endfor %}'],
  ])('stops a template that %s', (_, template) => {
    // The error comes from the call itself, before anything is rendered, and names the default
    // source because no file is passed.
    expect(() => drawMarkup(markup, template, {})).toThrow(/(limit exceeded|too large).*in a custom section/s)
  })

  it('leaves the page its own head and body when the markup is a whole document', () => {
    expect(draw('<html><head><title>Card</title></head><body class="card"><p>Meena</p></body></html>')).toBe(
      '<div><p>Meena</p></div>',
    )
    expect([document.title, document.body.className]).toEqual(['', ''])
  })

  it('tells of values and filters that nobody has, also in what a layout includes', async () => {
    const files: Readonly<Record<string, string>> = {
      'card.html':
        '{% assign heading = patient.name %}{% include "./foot.html" %}{{ patien.name }}{{ patient.address.cityVillage }}{{ patient.address.village }}',
      'foot.html':
        '{{ heading | upper }}{{ patient.caste }}{{ patient.nam | uper }}{% for each in obs.Weight %}{{ each }}{% endfor %}',
    }
    // Only the last part of an address counts here, so the include is found however its path is
    // resolved.
    const get = async (address: string) => ({ data: files[address.split('/').at(-1) ?? ''] })
    const own = new Markup({ http: { get: get as Http['get'] } })
    own.registerFilters({ upper: (text: string) => text.toUpperCase() })
    // `caste` and `address` are known fields that this patient lacks, so they leave a blank
    // without a fault. `obs.Weight` is not told either, because nothing is registered for `obs`.
    own.fields.set('patient', name => ['name', 'caste', 'address'].includes(name))
    own.fields.set('patient.address', name => name === 'cityVillage')
    const tell = vi.fn()
    const view = await drawLayout(own, 'card.html', { patient: { name: 'Meena' }, obs: {} })
    const { container } = render(<ServicesContext value={{ configFaults: { tell } }}>{view}</ServicesContext>)
    expect(container.textContent).toBe('MEENA')
    // Slips in `foot.html` are told under the layout's address, and paths come before filters.
    expect(tell.mock.calls).toEqual([
      ['There is no value "patient.nam"', 'card.html'],
      ['There is no value "patient.address.village"', 'card.html'],
      ['There is no value "patien.name"', 'card.html'],
      ['There is no filter "uper"', 'card.html'],
    ])
  })

  it('leaves a blank for a record that nobody could read, and names it', async () => {
    const age = { years: 34 }
    const values = {
      patient: { name: 'Meena', age, numbers: [{ text: 'ZAN1' }], caste: { display: 'Magar' } },
      obs: {},
    }
    // `patient` and `caste` can be written as text, but `age` and `numbers` can't. `age` is no
    // fault in a condition or before the `years` filter, and `other` is told by the path it was
    // assigned from, `obs`.
    const layout = `{{ patient.age }}{{ patient.numbers }}{% assign other = obs %}{{ other }}{{ patient.identifier }}
      {{ patient }} {{ patient.caste }} {% if patient.caste and patient.age %}{{ patient.age | years }}{% endif %}`
    const own = new Markup({ http: { get: (async () => ({ data: layout })) as unknown as Http['get'] } })
    own.registerFilters({ years: ({ years }: typeof age) => years })
    // The first path is the one used on other pages, the second the one that works here. It is
    // consulted only when the first has no value.
    own.ownPaths.set('patient.identifier', 'patient.numbers')
    const tell = vi.fn()
    const view = await drawLayout(own, 'card.html', values)
    const { container } = render(<ServicesContext value={{ configFaults: { tell } }}>{view}</ServicesContext>)
    expect(container.textContent?.trim()).toBe('Meena Magar 34')
    expect(tell.mock.calls.map(([reason]) => reason)).toEqual([
      '"patient.age" is no text: name one of its parts',
      '"patient.numbers" is no text: name one of its parts',
      'There is no value "patient.identifier" here: write "patient.numbers"',
      '"obs" is no text: name one of its parts',
    ])
  })

  it('follows the values it shows, and looks for slips once the screen has come to rest', () => {
    // Fake timers must be in place before the render, whose effect starts the timer.
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    const patient = model({ name: 'Meena', age: 2 })
    // `age` is a plain number, so `years` is a slip, whereas `size` is allowed on a text. The
    // condition fails, and "a child" is not drawn.
    const template =
      '{{ patient.name }}{{ patien.name }}{% if patient.age.years < 5 and patient.name.size > 0 %}a child{% endif %}'
    const tell = vi.fn()
    const { container } = render(
      <ServicesContext value={{ markup, configFaults: { tell } }}>
        <CompileHtml template={template} values={{ patient }} />
      </ServicesContext>,
    )
    vi.advanceTimersByTime(4000)
    // The new name draws the template again, which clears the timer and starts it anew. So nothing
    // is told 8000 ms after the first drawing, only by 8000 ms after the second.
    act(() => runInAction(() => Object.assign(patient, { name: 'Sita' })))
    expect(container.textContent).toBe('Sita')
    vi.advanceTimersByTime(4000)
    expect(tell).not.toHaveBeenCalled()
    vi.advanceTimersByTime(4000)
    expect(tell.mock.calls).toEqual([
      ['There is no value "patient.age.years"', expect.stringContaining('a custom section')],
      ['There is no value "patien.name"', expect.stringContaining('a custom section')],
    ])
  })
})
