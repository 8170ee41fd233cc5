import { expect, it, vi } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { aClinicalPage } from '../../../../tests/device/clinicalPage'

it('prints nothing for a patient without an active visit, and says so', { timeout: 30_000 }, async () => {
  const { draw, errors, open, page } = await aClinicalPage()
  await open(`/default/patient/${cases.child.uuid}/latest-prescription-print`)
  draw()
  await vi.waitFor(() => expect(errors()).toEqual(['No Active visit found for this patient.']))
  expect(page.messagingService.messages.info).toHaveLength(0)
})
