import { cleanup, render } from '@testing-library/react'
import { createElement } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { DiseaseTemplate, ObservationTemplate } from '../../domain/diseaseTemplates/diseaseTemplate'
import { ServicesContext } from '../../page/screen'
import { DashboardWidget, type SectionInputs } from './DashboardWidget'
import { Dashboard } from './dashboard'
import { groupSectionsByType } from './packing'
import type { SectionEntry } from './section'

afterEach(cleanup)

const WIDTHS: Record<string, string> = { F: 'Full-Page', T: 'LAYOUT_75_25', O: 'LAYOUT_25_75', H: 'full-page' }

it.each([
  ['HHH', 'HHH'],
  ['HFH', 'H|F|H'],
  ['TO', 'TO'],
  ['OT', '|OT'],
  ['OOT', 'O|OT'],
  ['HHOT', 'HH|OT'],
  ['TOO', 'TO|O'],
  ['TOH', 'TO|H'],
  ['TOT', 'TO|T'],
  ['OHT', 'OH|T'],
  ['TT', 'T|T'],
  ['THH', 'T|HH'],
  ['HOH', 'HOH'],
  ['FOT', 'F||OT'],
  ['FF', 'F|F|'],
  ['', ''],
])('packs the widths %s as %s', (widths, rows) => {
  const groups = groupSectionsByType([...widths].map(letter => ({ letter, displayType: WIDTHS[letter] })))
  expect(groups.map(group => group.map(({ letter }) => letter).join('')).join('|')).toBe(rows)
})

it('makes copies in order, with dates and ids, and leaves out diseases of which nothing is recorded', () => {
  const sections = Object.freeze({
    last: Object.freeze({ type: 'custom', title: 'Advice' }),
    vitals: Object.freeze({ type: 'diagnosis', isObservation: true, title: 'Vital signs', displayOrder: 2 }),
    asthma: { type: 'diseaseTemplate', templateName: 'Asthma', displayOrder: 2 },
    sugar: { type: 'diseaseTemplate', templateName: 'Sugar', displayOrder: 2 },
    first: { type: 'diagnosis', translationKey: 'FIRST', displayOrder: 1 },
  })
  const dashboard = Dashboard.create({ sections, endDate: '2026-05-01' }, key => key.replace('FIRST', 'At first'))
  const form = new ObservationTemplate({ name: 'Check' }, null)
  const shown = dashboard.getSections([
    new DiseaseTemplate({ name: 'Asthma' }),
    new DiseaseTemplate({ name: 'Sugar' }, [form]),
  ])
  expect(shown.flat().map(({ viewName, id, endDate }) => [viewName, id, endDate])).toEqual([
    ['diagnosis', 'At-first', '2026-05-01'],
    ['observationSection', 'Vital-signs', '2026-05-01'],
    ['diseaseTemplate', '', '2026-05-01'],
    ['custom', undefined, '2026-05-01'],
  ])
  expect([dashboard.getSectionByType('diagnosis').id, dashboard.getSectionByType('visits')]).toEqual(['At-first', {}])
})

it('splits columns alike at every drawing, keeps a failure in its area, and adds what is for print only', () => {
  vi.stubGlobal('reportError', () => undefined)
  vi.spyOn(console, 'error').mockReturnValue()
  const text = (title: string): SectionEntry => ({ type: 'text', title })
  const sections = [text('A'), { type: 'broken' }, text('B'), { ...text('P'), showOnlyInPrint: true }]
  const dashboard = Dashboard.create({ sections })
  const views = {
    text: ({ section }: SectionInputs) => section.title,
    broken: () => {
      throw new Error('Wrongly configured')
    },
  }
  const inputs = { dashboard, views, sectionGroups: dashboard.getSections() } as unknown as Parameters<
    typeof DashboardWidget
  >[0]
  const drawn = (isDashboardPrinting: boolean) => (
    <ServicesContext value={{ $zanvikTranslate: { translate: () => '!' } }}>
      <DashboardWidget {...inputs} isDashboardPrinting={isDashboardPrinting} />
    </ServicesContext>
  )
  const { container, rerender } = render(drawn(false))
  const columns = () => [...container.querySelectorAll('.dashboard-columns > div')].map(column => column.textContent)
  expect(columns()).toEqual(['AB', '!!'])
  rerender(drawn(true))
  expect(columns()).toEqual(['AB', '!!P'])
})

/** As browsers do, it forgets how far it is scrolled when it is moved. */
class ScrolledTable extends HTMLElement {
  disconnectedCallback() {
    this.scrollLeft = 0
  }
}
customElements.define('scrolled-table', ScrolledTable)

it('moves a section as it is when a disease template comes late and pushes it aside', async () => {
  const template = { type: 'diseaseTemplate', templateName: 'Asthma', displayOrder: 1 }
  const dashboard = Dashboard.create({ sections: [template, { type: 'entry', displayOrder: 2 }] })
  const views = {
    diseaseTemplate: () => 'Asthma',
    entry: () => [<input key="field" />, createElement('scrolled-table', { key: 'table' })],
  }
  const drawn = (templates: DiseaseTemplate[]) => {
    const inputs = { dashboard, views, sectionGroups: dashboard.getSections(templates) }
    return <DashboardWidget {...(inputs as unknown as Parameters<typeof DashboardWidget>[0])} />
  }
  const { container, rerender } = render(drawn([]))
  const [left, entry] = [container.querySelector('.dashboard-columns > div'), container.querySelector('input')]
  const table = container.querySelector('scrolled-table') as HTMLElement
  expect(left?.contains(entry)).toBe(true)
  entry?.focus()
  table.scrollLeft = 200
  rerender(drawn([new DiseaseTemplate({ name: 'Asthma' }, [new ObservationTemplate({ name: 'Check' }, null)])]))
  expect(container.querySelector('.dashboard-columns > div + div')?.contains(entry)).toBe(true)
  expect(document.activeElement).toBe(entry)
  await vi.waitFor(() => expect(table.scrollLeft).toBe(200))
})

it('leaves somebody alone who has gone to another field while the sections were drawn', () => {
  const [before, after] = [0, 1].map(() => document.body.appendChild(document.createElement('input')))
  const dashboard = Dashboard.create({ sections: [{ type: 'slow' }] })
  const views = {
    slow: () => {
      after?.focus()
      return 'Drawn'
    },
  }
  const inputs = { dashboard, views, sectionGroups: dashboard.getSections() }
  before?.focus()
  render(<DashboardWidget {...(inputs as unknown as Parameters<typeof DashboardWidget>[0])} />)
  expect(document.activeElement).toBe(after)
})
