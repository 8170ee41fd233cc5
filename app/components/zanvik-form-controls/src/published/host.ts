/*
 * Keeps the services that the page's forms share. setHost has to run before hostServices, which
 * throws otherwise; a later call replaces them for whoever asks afterwards.
 */
import { surroundWith } from '../components/formContext'
import type { FormServices } from '../contracts'
import { formRequests } from '../helpers/media/FormRequests'

let services: FormServices | undefined

/** What every form and control of the page works with. */
export function setHost(given: FormServices): void {
  services = given
  surroundWith({ getResults: formRequests(given, undefined).getResults })
}

export function hostServices(): FormServices {
  if (!services) throw new Error('The page has not loaded the form library')
  return services
}
