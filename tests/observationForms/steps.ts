import type { Locator, Page } from '@playwright/test'
import { openPatient, reachPatientList } from '../clinicalSteps'
import { newEncounters } from '../consultation/records'
import { openConsultation } from '../consultation/steps'
import type { DevicePlatform } from '../platforms'
import type { Sandbox } from '../sandbox'

/** The field around a control, with its buttons and its hint. */
export const fieldOf = (control: Locator) => control.locator('xpath=ancestor::*[contains(@class, "concept-field")][1]')

export const PICTURE = {
  name: 'heel.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
    'base64',
  ),
}
export const VIDEO = { name: 'walk.mp4', mimeType: 'video/mp4', buffer: Buffer.from('no film') }

export const upload = (field: Locator, file: typeof PICTURE) => field.locator('input[type=file]').setInputFiles(file)

/** Types, and takes what is offered first by the keyboard. */
export async function search(input: Locator, text: string, offer: string) {
  await input.pressSequentially(text)
  await input.page().getByRole('option', { name: offer, exact: true }).waitFor()
  await input.press('Enter')
}

/** Opens a consultation with a woman who has none today. */
export async function startConsultation(page: Page, sandbox: Sandbox, platform: DevicePlatform | 'online') {
  const { identifier, uuid } = sandbox.server.hospital.population.at(1)
  const encounters = newEncounters(sandbox.server, uuid)
  await reachPatientList(page, sandbox, platform)
  await openPatient(page, identifier)
  await openConsultation(page)
  page.on('dialog', question => question.accept())
  return encounters
}
