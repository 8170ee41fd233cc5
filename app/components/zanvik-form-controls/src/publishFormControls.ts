import { Container } from './components/Container'
import * as controls from './components/controls'
import { surroundWith } from './components/formContext'
import type { FormServices } from './contracts'
import { renderWithControls, unMountForm } from './helpers/formRenderer'
import { BooleanValueMapper, CodedValueMapper } from './mapper/valueMappers'
import { componentStore, valueMapperStore } from './registry'

type FormArguments = Parameters<typeof renderWithControls> extends [FormServices, ...infer Given] ? Given : never

/**
 * Offers forms to what is not drawn by our own screens, under fixed names of the page. The scripts service has to be
 * ready. `more` are further members of `FormControls`.
 */
export function publishFormControls(services: FormServices, more: object = {}): void {
  surroundWith(services)
  Object.assign(globalThis, {
    renderWithControls: (...given: FormArguments) => renderWithControls(services, ...given),
    unMountForm,
    componentStore,
    valueMapperStore,
    FormControls: {
      ...controls,
      Container,
      ComponentStore: componentStore,
      BooleanValueMapper,
      CodedValueMapper,
      ...more,
    },
  })
}
