import type { FormServices } from '../contracts'
import { renderWithControls, unMountForm } from './formRenderer'
import { setHost } from './host'
import { admitOthers } from './others'

/** Gives a page the functions that show a form. The controls come by `publishFormControls`. */
export function publishPageFunctions(services: FormServices): void {
  setHost(services)
  admitOthers()
  Object.assign(globalThis, { renderWithControls, unMountForm, FormControls: {} })
}
