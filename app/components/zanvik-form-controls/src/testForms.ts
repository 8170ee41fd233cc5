import type { Answer, ControlDefinition, FormDefinition, FormObservation, FormServices } from './contracts'

type Given = Partial<Omit<ControlDefinition, 'properties'>> & { readonly flags?: Record<string, unknown> }

/** Valid definitions and observations for tests. Controls stand below each other in the order of their ids. */
const control = (type: string, id: number, { flags, ...given }: Given = {}): ControlDefinition => ({
  id: String(id),
  type,
  label: { value: `Control ${id}` },
  ...given,
  properties: { location: { row: id, column: 0 }, ...flags },
})

export const anObs = (id: number, datatype = 'Text', given: Given = {}): ControlDefinition =>
  control('obsControl', id, {
    ...given,
    concept: { name: `Concept ${id}`, uuid: `concept-${id}`, datatype, ...given.concept },
  })

export const aGroup = (id: number, controls: ControlDefinition[], flags = {}): ControlDefinition =>
  control('obsGroupControl', id, {
    flags,
    controls,
    concept: { name: `Group ${id}`, uuid: `concept-${id}`, datatype: 'N/A' },
  })

export const aSection = (id: number, controls: ControlDefinition[], flags = {}): ControlDefinition =>
  control('section', id, { flags, controls })

export const aTable = (id: number, controls: ControlDefinition[]): ControlDefinition =>
  control('table', id, { controls, columnHeaders: [] })

export const aPicture = (id: number, flags = {}): ControlDefinition =>
  anObs(id, 'Complex', { flags, concept: { conceptHandler: 'ImageUrlHandler' } })

export const aForm = (controls: ControlDefinition[], onFormInit?: string): FormDefinition => ({
  name: 'Visit (Adult) 1.5+',
  version: '2',
  controls,
  events: { onFormInit },
})

export const anAnswer = (name: string): Answer => ({
  uuid: `answer-${name}`,
  name: { display: name },
  displayString: name,
})

/** A saved observation of that form; `at` is its path below the form. */
export const saved = (at: string, value: unknown, given: FormObservation = {}): FormObservation => ({
  uuid: `saved-${at}`,
  concept: { uuid: 'concept', name: 'As the server tells it' },
  formNamespace: 'Zanvik',
  formFieldPath: `Visit (Adult) 1.5+.2/${at}`,
  value,
  ...given,
})

/** A host whose server is out of reach. */
export const aHost = (scripts: FormServices['scripts']): FormServices => ({
  scripts,
  constants: { hostURL: 'https://clinic.example' },
  http: { get: () => Promise.reject(new Error('No answer')), post: () => Promise.reject(new Error('No answer')) },
})
