import { act, render } from '@testing-library/react'
import { runInAction } from 'mobx'
import { describe, expect, it, vi } from 'vitest'
import { model } from '../model'
import { ServicesContext } from '../screen'
import { CompileHtml, Markup } from './markup'

const markup = new Markup({ http: { get: vi.fn() } })
markup.registerFilters({ upper: (value: string) => value.toUpperCase() })
markup.registerWidget('zk-label', ({ patientUuid, config }: { patientUuid: string; config: { title: string } }) => (
  <b>
    {config.title}: {patientUuid}
  </b>
))

const draw = (template: string, values = {}) => render(<div>{markup.draw(template, values)}</div>).container.innerHTML

describe('configured markup', () => {
  it('shows values as text, through filters, and never as markup', () => {
    const name = '"><img src=x>'
    const { container } = render(
      <div>{markup.draw('<p title="{{ name }}">{{ name | upper }}{{ missing.field }}</p>', { name })}</div>,
    )
    expect(container.querySelector('p')?.title).toBe(name)
    expect(container.textContent).toBe(name.toUpperCase())
  })

  it.each([
    ['dd/MM/yyyy', '05/03/2016'],
    ['d.M.y', '5.3.2016'],
    ["EEE d 'of' MMMM yy, h:mm a", 'Sat 5 of March 16, 2:07 PM'],
  ])('writes dates by the pattern %s', (pattern, text) => {
    expect(draw(`{{ day | date: "${pattern}" }}`, { day: new Date(2016, 2, 5, 14, 7) })).toBe(`<div>${text}</div>`)
  })

  it('makes widgets of the elements named like them, with paths and JSON as inputs', () => {
    const html = draw(
      `<section><zk-label patient-uuid="patient.uuid" config='{"title":"Vitals"}'></zk-label></section>`,
      { patient: { uuid: 'p-1' } },
    )
    expect(html).toContain('<b>Vitals: p-1</b>')
  })

  it('runs nothing in the page', () => {
    expect(
      draw('<i onclick="steal()">a</i><script>steal()</script><iframe srcdoc="<script>steal()</script>"></iframe>'),
    ).toBe('<div><i>a</i></div>')
  })

  it('leaves the page its own head and body when the markup is a whole document', () => {
    expect(draw('<html><head><title>Card</title></head><body class="card"><p>Meena</p></body></html>')).toBe(
      '<div><p>Meena</p></div>',
    )
    expect([document.title, document.body.className]).toEqual(['', ''])
  })

  it('follows the values it shows', () => {
    const patient = model({ name: 'Meena' })
    const { container } = render(
      <ServicesContext value={{ markup }}>
        <CompileHtml template="{{ patient.name }}" values={{ patient }} />
      </ServicesContext>,
    )
    act(() => runInAction(() => Object.assign(patient, { name: 'Sita' })))
    expect(container.textContent).toBe('Sita')
  })
})
