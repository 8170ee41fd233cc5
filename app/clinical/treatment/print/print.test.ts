/*
 * Opens the print address for patients without a known active visit, and expects one error and no
 * word of a print. The two cases differ in whether the app can be sure that there is no visit.
 */
import { expect, it, vi } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { aClinicalPage } from '../../../../tests/device/clinicalPage'

it.each([
  ['online', 'who has no active visit', cases.child, /^No Active visit found for this patient.$/],
  ['chrome-app', 'whose active visit only the server knows', cases.tuberculosis, /cannot tell which visit is active/],
] as const)(
  '%s, prints nothing for a patient %s, and says so',
  { timeout: 30_000 },
  async (platform, _, { uuid }, said) => {
    const { draw, errors, open, page } = await aClinicalPage({ platform })
    await open(`/default/patient/${uuid}/latest-prescription-print`)
    draw()
    await vi.waitFor(() => expect(errors()).toEqual([expect.stringMatching(said)]))
    // The info message accompanies a print, so its absence shows that none was begun.
    expect(page.messagingService.messages.info).toHaveLength(0)
  },
)
