import type { ControlDefinition, ControlProps, TranslatedText } from '../../contracts'
import { getFindings } from '../../helpers/findings'
import { useForm } from '../formContext'
import { fill, texts } from './texts'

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
  'Incorrect Date Time': () => texts.incompleteDateTime,
}

/** The findings whose marks are to be seen. */
export const shownFindings = ({ record, hasErrors, hasWarnings }: Pick<ControlProps, 'record' | 'hasErrors' | 'hasWarnings'>) =>
  hasErrors || hasWarnings ? getFindings(record).filter(({ type }) => (type === 'error' ? hasErrors : hasWarnings)) : []

interface FindingsProps extends Pick<ControlProps, 'record'> {
  findings: ReturnType<typeof shownFindings>
  id: string
}

/** Says in words what is wrong with a value, or out of the ordinary. */
export function Findings({ record: { control, value }, findings, id }: FindingsProps) {
  const { translate } = useForm()
  if (!control || !findings.length) return null
  const words = (message: string) => fill(translate(wordings[message]?.(control, value.value) ?? { value: message }), control)
  return (
    <ul className="form-builder-findings" id={id}>
      {findings.map(({ type, message }) => (
        <li key={message} className={type}>
          {words(message)}
        </li>
      ))}
    </ul>
  )
}
