/*
 * Draws the laboratory results of sample patients and compares the text and table cells that come
 * out, on screen and on paper. A case that needs special results writes them into the sandbox
 * server's hospital data before it shows the control, because the control loads them from there.
 * The last case also checks on its own the rule for what counts as a result.
 */
import { fireEvent, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { accessionOf } from '../../../../sandbox/server/hospital/ordering/laboratory'
import { aClinic, inpatient, longTerm, textsOf } from '../frame/testControls'
import { InvestigationResults } from './InvestigationResults'
import { isValidResult } from './labResultsController'

/**
 * The given params come last, so a case can replace the patient as well as add settings.
 */
const results = (params = {}) => (
  <InvestigationResults params={{ patientUuid: longTerm.uuid, numberOfVisits: 20, ...params }} />
)

it.each(['online', 'android'] as const)(
  'opens the newest sample on %s; notes and the grid come at a press',
  async platform => {
    const { page, show } = await aClinic(platform)
    const texts: Record<string, string> = { LAB_INVESTIGATIONS_KEY: 'Lab results' }
    // A key without a text here comes back unchanged, so the expectations can name keys. The title
    // "Ours" loses to "Lab results" because the default translation key stays in force when params
    // give a title alone.
    vi.spyOn(page.$zanvikTranslate, 'translate').mockImplementation(key => texts[key] ?? key)
    const { text } = await show(results({ title: 'Ours' }))
    expect(text).toMatch(/^Lab results INVESTIGATION_CHART_KEY Accession at/)
    // One table of lines is open at first, that of the newest sample; the others wait behind their
    // heads.
    expect(textsOf('.lines')).toEqual([
      expect.stringMatching(
        /^Kidney Function Creatinine \(0.6 - 1.2\) mg\/dl 1.4 ABNORMAL_VALUE_KEY Repeat in a month\./,
      ),
    ])
    expect(screen.getByRole('link', { name: 'LAB_REPORT_KEY' }).getAttribute('href')).toBe(
      '/uploaded_results/kidney%20function.pdf',
    )
    expect(text).not.toContain('stood for an hour')
    fireEvent.click(screen.getByRole('button', { name: 'Notes' }))
    expect(screen.getByText(/stood for an hour/)).toBeTruthy()
    fireEvent.click(screen.getByRole('button', { name: 'INVESTIGATION_CHART_KEY' }))
    expect(textsOf('.grid-of-values tbody tr')).toHaveLength(14)
    // The newest sample stands in the last row of the grid: its creatinine of 1.4 is the one seen
    // above, here with the mark for abnormal.
    expect(textsOf('.grid-of-values tbody tr').at(-1)).toContain('104 1.4 ! 34')
  },
)

it('prints every sample and its notes, and the grid turned, in as many parts as the paper needs', async () => {
  const { show } = await aClinic('online')
  const { text } = await show(results(), { printed: true })
  expect(textsOf('.lines')).toHaveLength(14)
  expect(text).toMatch(/Sample at .* stood for an hour/)
  // On paper the samples become columns, 14 over all parts. A test's name heads its row again in
  // each part, so two heads for creatinine mean two parts.
  expect(textsOf('.grid-of-values thead th')).toHaveLength(14)
  expect(textsOf('.grid-of-values tbody th').filter(test => test.startsWith('Creatinine'))).toHaveLength(2)
})

it('shows no result as none, also in the grid, where the laboratory has written a word for it', async () => {
  const { server, show } = await aClinic('online')
  const results = accessionOf(new Date(), { Creatinine: 'null', Urea: 'undefined', Haemoglobin: 12.5 })
  server.hospital.labResults.set(inpatient.uuid, results)
  const { text } = await show(<InvestigationResults params={{ patientUuid: inpatient.uuid }} />, { printed: true })
  expect(textsOf('.grid-of-values tbody td')).toEqual(expect.arrayContaining(['12.5', '']))
  expect(text).not.toMatch(/null|undefined/)
})

it('writes results and ranges with the decimal sign of the language, and keeps their digits', async () => {
  const { server, show } = await aClinic('online')
  // The zero at the end of 1.250 must survive, which it would not if the text became a number and
  // was written anew. "1.5 to 2" is no plain number and keeps its points.
  server.hospital.labResults.set(inpatient.uuid, accessionOf(new Date(), { Creatinine: '1.250', Urea: '1.5 to 2' }))
  document.documentElement.lang = 'pt-BR'
  const { text } = await show(<InvestigationResults params={{ patientUuid: inpatient.uuid }} />, { printed: true })
  // The language belongs to the whole document, so it is set back before the expectations; one
  // that fails then leaves nothing changed for later cases.
  document.documentElement.lang = 'en'
  expect(textsOf('.grid-of-values tbody td')).toEqual(expect.arrayContaining(['1,250 !', '1.5 to 2']))
  expect(text).toMatch(/Creatinine \(0,6 - 1,2\) mg\/dl 1,250/)
})

it("can leave out what is normal, but not a panel's head, and says so where nothing is left", async () => {
  const { show } = await aClinic('online')
  const params = { patientUuid: inpatient.uuid, showNormalLabResults: false, showChart: false }
  const { text } = await show(results(params), { printed: true })
  expect(text).toContain('LAB_NOTHING_ABNORMAL_KEY')
  // The blood count keeps its head because 18400 lies above 11000; its normal tests are gone.
  expect(textsOf('.lines tbody')).toEqual([
    'Complete Blood Count',
    'White Cell Count (4000 - 11000) /mm³ 18400 ABNORMAL_VALUE_KEY',
  ])
  // Zero and "Nil" are findings. The words for no result count in any case of letters, and a real
  // null reads as one of them.
  expect([0, 'Nil', 'NULL', 'undefined', null].map(isValidResult)).toEqual([true, true, false, false, false])
})
