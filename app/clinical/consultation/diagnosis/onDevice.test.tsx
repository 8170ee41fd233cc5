import { screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { aClinicalPage, dashboardOf } from '../../../../tests/device/clinicalPage'

it('takes no diagnosis on a device where only coded ones are allowed, and says why', async () => {
  const { device, draw, open } = await aClinicalPage({ platform: 'android' })
  const files = (await device.store.getConfig('clinical'))?.value
  const app = { id: 'zanvik.clinical', config: { allowOnlyCodedDiagnosis: true } }
  await device.store.insertConfig('clinical', { ...files, 'app.json': app }, 'changed')
  await open(dashboardOf(cases.longTerm, '/diagnosis'))
  draw()
  await screen.findByText(/needs the online client/)
  expect(screen.queryByRole('textbox')).toBeNull()
})
