import './components/controls'

export { Container, type ContainerProperties } from './components/Container'
export { Form } from './components/Form'
export { texts } from './components/texts'
export type { FormDefinition, FormObservation, FormServices, FormTranslations } from './contracts'
