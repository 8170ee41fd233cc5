import { describe, expect, it } from 'vitest'
import { aClinicalPage } from '../../../tests/device/clinicalPage'
import { ClinicalDashboardConfig } from './clinicalDashboardConfig'

describe('tabs', () => {
  const general = { dashboardName: 'General', displayByDefault: true, printing: {} }
  const trends = { dashboardName: 'Trends', printing: { title: 'Trends' }, maxRecentlyViewedPatients: 3 }
  const ward = { dashboardName: 'Ward' }

  it('open once, and closing any of them shows the first', () => {
    const config = new ClinicalDashboardConfig([true, general, trends, ward])
    for (const tab of [ward, trends, { ...trends }]) config.switchTab(tab)
    config.closeTab(general)
    expect([config.visibleTabs, config.getUnOpenedTabs()]).toEqual([[general, ward, trends], []])
    expect([config.isCurrentTab(trends), config.showPrint(), config.getMaxRecentlyViewedPatients()]).toEqual([
      true,
      true,
      10,
    ])
    config.closeTab(ward)
    expect([config.currentTab, config.getUnOpenedTabs(), config.showPrint()]).toEqual([general, [ward], false])
  })

  it('are told by the first title that each has', () => {
    const tabs = [
      { title: 'General', displayByDefault: true },
      { title: 'Ward', displayByDefault: true },
      { dashboardName: 'Growth' },
      { translationKey: 'KEY', title: 'Ward' },
      {},
      {},
    ]
    const config = new ClinicalDashboardConfig(tabs)
    for (const tab of tabs) config.switchTab(tab)
    expect([config.visibleTabs, config.getUnOpenedTabs(), config.getTab('Ward')]).toEqual([tabs, [], tabs[1]])
    expect(tabs.filter(tab => config.isCurrentTab(tab))).toEqual([tabs[5]])
  })

  it('have none to show when none is open by default', () => {
    const config = new ClinicalDashboardConfig([trends])
    expect([config.currentTab, config.showTabs(), config.showPrint(), config.getDiseaseTemplateSections()]).toEqual([
      undefined,
      false,
      false,
      [],
    ])
  })
})

describe("a visit's default tab", () => {
  const diagnoses = { type: 'diagnosis', title: 'Diagnoses', config: {} }
  const drugs = { type: 'treatment', config: { showFlowSheet: true } }

  it.each([
    ['nothing', [], ['patientInformation', 'Diagnoses', 'Treatments']],
    ['the same, later', [{ ...diagnoses, displayOrder: 9 }], ['patientInformation', 'Treatments', 'Diagnoses']],
    ['less than the mandatory', [diagnoses], ['patientInformation', 'Diagnoses', 'Treatments', 'Diagnoses']],
    ['"Treatments"', [{ ...drugs, title: 'Treatments' }], ['patientInformation', 'Diagnoses', 'Treatments']],
    ['no settings', { one: { type: 'order', displayOrder: 1 } }, ['patientInformation', 'Diagnoses', 'Treatments']],
  ])('that has %s gets the mandatory sections', async (_, sections, shown) => {
    const general = { title: 'General', displayByDefault: true, defaultSections: true, sections }
    const { open, page } = await aClinicalPage({ files: { 'visit.json': { general } } })
    await open('/default/patient/search')
    const config = await page.visitTabConfig.load()
    const copies = config.setVisitUuidsAndPatientUuidToTheSections(['visit'], 'patient')
    expect(copies.map(({ title, type }) => title ?? type)).toEqual(shown)
    expect(copies[1]?.config).toMatchObject({ visitUuids: ['visit'], patientUuid: 'patient' })
    expect(JSON.stringify(config.tabs)).not.toContain('visitUuids')
  })
})
