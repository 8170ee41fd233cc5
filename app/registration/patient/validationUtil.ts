import type { FieldValidators } from '../../common/appFramework/dynamicResourceLoader'
import type { AttributeType } from '../../common/domain/registration/attributeFormatter'
import { withoutBlanks } from '../../common/util/text/text'

/** Every value as it is saved, under its dotted path, depth first. A date is one value. */
function flatten(record: object, above = ''): (readonly [key: string, value: unknown])[] {
  return Object.entries(record).flatMap(([name, value]) =>
    typeof value === 'object' && !(value instanceof Date)
      ? flatten(value ?? {}, `${above}${name}.`)
      : [[above + name, withoutBlanks(value)] as const],
  )
}

export const ValidationUtil = {
  /** The messages of the validators that refuse a value of the snapshot. What is empty, 0 or false is not looked at. */
  validate(snapshot: object, attributeTypes: readonly AttributeType[], validators: FieldValidators): string[] {
    return flatten(snapshot).flatMap(([key, value]) => {
      const validator = Object.hasOwn(validators, key) ? validators[key] : undefined
      const type = attributeTypes.find(({ name }) => name === key)
      if (!validator || !value || validator.method(key, value, type)) return []
      return [validator.errorMessage ?? 'REGISTRATION_LABEL_CORRECT_ERRORS']
    })
  },
}
