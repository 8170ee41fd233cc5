import type { Answer } from '../contracts'
import { answersIn, answersOf, asOffered, nameOf } from '../helpers/answers'
import { type ValueMapper, valueMapperStore } from '../registry'

/** Scripts read and write the untranslated names of the choices. Without choices the value passes as it is. */
export const BooleanValueMapper: ValueMapper = {
  getValue: ({ options }, value) => (options ? options.find(option => option.value === value)?.name : value),
  setValue: ({ options }, name) => (options ? options.find(option => option.name === name)?.value : name),
}

const textOf = (answer: Answer) => answer.displayString ?? nameOf(answer)

/** Scripts read and write the texts of the answers: a list of them where several can be chosen. */
export const CodedValueMapper: ValueMapper = {
  getValue(control, value) {
    const texts = answersIn(value).map(stored => stored.displayString ?? textOf(asOffered(control, stored)))
    return control.properties.multiSelect ? texts : texts[0]
  },
  setValue(control, text) {
    const chosen = [text].flat().flatMap(one => answersOf(control).find(answer => textOf(answer) === one) ?? [])
    return control.properties.multiSelect ? [...new Set(chosen)] : chosen[0]
  },
}

valueMapperStore.registerValueMapper('Boolean', BooleanValueMapper)
valueMapperStore.registerValueMapper('Coded', CodedValueMapper)
