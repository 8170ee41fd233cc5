import type { Answer, ControlDefinition } from '../contracts'
import { answersIn, answersOf, asOffered, nameOf } from '../helpers/answers'
import { type ValueMapper, valueMapperStore } from '../registry'

/** All that a page which calls a mapper itself must tell of a control. */
type Choices = Pick<ControlDefinition, 'options' | 'concept'> & Partial<Pick<ControlDefinition, 'properties'>>

/** Scripts read and write the untranslated names of the choices. Without choices the value passes as it is. */
export class BooleanValueMapper implements ValueMapper {
  getValue({ options }: Choices, value: unknown): unknown {
    return options ? options.find(option => option.value === value)?.name : value
  }

  setValue({ options }: Choices, name: unknown): unknown {
    return options ? options.find(option => option.name === name)?.value : name
  }
}

const textOf = (answer: Answer) => answer.displayString ?? nameOf(answer)

/** Scripts read and write the texts of the answers: a list of them where several can be chosen. */
export class CodedValueMapper implements ValueMapper {
  getValue(control: Choices, value: unknown): unknown {
    const texts = answersIn(value).map(stored => stored.displayString ?? textOf(asOffered(control, stored)))
    return control.properties?.multiSelect ? texts : texts[0]
  }

  setValue(control: Choices, text: unknown): unknown {
    const chosen = [text].flat().flatMap(one => answersOf(control).find(answer => textOf(answer) === one) ?? [])
    return control.properties?.multiSelect ? [...new Set(chosen)] : chosen[0]
  }
}

valueMapperStore.registerValueMapper('Boolean', new BooleanValueMapper())
valueMapperStore.registerValueMapper('Coded', new CodedValueMapper())
