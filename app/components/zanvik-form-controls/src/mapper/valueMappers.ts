import type { Answer, BooleanOption, ControlDefinition } from '../contracts'
import { type ValueMapper, valueMapperStore } from '../registry'

/** Scripts read and write the untranslated names of the choices. Without choices the value passes as it is. */
export const BooleanValueMapper: ValueMapper = {
  getValue: ({ options }, value) => (options ? (options as BooleanOption[]).find(option => option.value === value)?.name : value),
  setValue: ({ options }, name) => (options ? (options as BooleanOption[]).find(option => option.name === name)?.value : name),
}

const answersOf = ({ options, concept }: ControlDefinition) => (options as Answer[] | undefined) ?? concept?.answers ?? []

const textOf = ({ displayString, name }: Answer) => displayString ?? (typeof name === 'object' ? name.display : name)

/** Scripts read and write the texts of the answers: a list of them where several can be chosen. */
export const CodedValueMapper: ValueMapper = {
  getValue(control, value) {
    const read = (answer: Answer) => answer.displayString ?? textOf(answersOf(control).find(({ uuid }) => uuid === answer.uuid) ?? answer)
    if (Array.isArray(value)) return value.map(read)
    return value ? read(value as Answer) : undefined
  },
  setValue(control, text) {
    const chosen = [text ?? []].flat().flatMap(one => answersOf(control).find(answer => textOf(answer) === one) ?? [])
    return control.properties.multiSelect ? chosen : chosen[0]
  },
}

valueMapperStore.registerValueMapper('Boolean', BooleanValueMapper)
valueMapperStore.registerValueMapper('Coded', CodedValueMapper)
