import { asTyped } from '../../../../../common/ui/numbers/typedNumbers'
import type { ControlDefinition, TranslatedText } from '../../contracts'
import { HALF_DATE } from '../../helpers/dateTime'
import { AWAITED, getFindings, INCORRECT_DATE_TIME, NOT_A_NUMBER, NOTE_ALONE } from '../../helpers/findings'
import type { ControlProps } from '../controlProps'
import { useForm } from '../formContext'
import { fill, texts } from '../texts'

/** What a finding means to the person, by the name of the check. */
const wordings: Readonly<Record<string, (control: ControlDefinition, value: unknown) => TranslatedText>> = {
  mandatory: () => texts.mandatory,
  allowDecimal: () => texts.allowDecimal,
  allowFutureDates: () => texts.allowFutureDates,
  allowRange: ({ hiNormal }, value) => (hiNormal && Number(value) > hiNormal ? texts.high : texts.low),
  minMaxRange({ lowAbsolute, hiAbsolute }) {
    if (!hiAbsolute) return texts.atLeast
    return typeof lowAbsolute === 'number' ? texts.between : texts.atMost
  },
  [HALF_DATE]: () => texts.incompleteDate,
  [INCORRECT_DATE_TIME]: () => texts.incompleteDateTime,
  [NOTE_ALONE]: () => texts.noteAlone,
  [AWAITED]: () => texts.awaited,
  [NOT_A_NUMBER]: ({ concept }) =>
    concept?.properties?.allowDecimal === false ? texts.notAWholeNumber : texts.notANumber,
}

/** Says in words what is wrong with a value, or else what is out of the ordinary. */
export function Findings({ metadata, record, hasErrors, id }: ControlProps & { id: string }) {
  const { translate } = useForm()
  const shownType = hasErrors ? 'error' : 'warning'
  const { lowAbsolute, hiAbsolute } = metadata
  const words = (message: string) =>
    fill(translate(wordings[message]?.(metadata, record.value.value) ?? { value: message }), {
      lowAbsolute: asTyped(lowAbsolute),
      hiAbsolute: asTyped(hiAbsolute),
    })
  return (
    <ul className={`form-builder-findings ${shownType}`} id={id}>
      {getFindings(record)
        .filter(({ type }) => type === shownType)
        .map(({ message }) => (
          <li key={message}>{words(message)}</li>
        ))}
    </ul>
  )
}
