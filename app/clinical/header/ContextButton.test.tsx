import { fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { aClinicalPage } from '../../../tests/device/clinicalPage'
import { ServicesContext } from '../../common/page/servicesContext'
import { ContextButton } from './ContextButton'

it('waits for another "OK" from somebody who goes on in a field, also where a press leaves the focus there', async () => {
  const { open, page } = await aClinicalPage()
  await open('/default/patient/search')
  const reloadPage = vi.spyOn(page.navigation, 'reloadPage').mockReturnValue()
  render(
    <ServicesContext value={page}>
      <ContextButton />
    </ServicesContext>,
  )
  await userEvent.click(screen.getByRole('button'))
  const colleague = screen.getByRole('combobox', { name: 'Enter on behalf' })
  await userEvent.type(colleague, 'Hema')
  fireEvent.click(screen.getByRole('button', { name: 'OK' }))
  await userEvent.type(colleague, ' R')
  await userEvent.click(await screen.findByRole('option', { name: 'Hema Rawal' }))
  expect([reloadPage.mock.calls, colleague]).toEqual([[], expect.objectContaining({ value: 'Hema Rawal' })])
  await userEvent.click(screen.getByRole('button', { name: 'OK' }))
  await vi.waitFor(() => expect(reloadPage).toHaveBeenCalledOnce())
})
