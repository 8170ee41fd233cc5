import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { classNames } from '../../../common/ui/classNames'
import { Field } from '../../../common/ui/Field'
import { Input } from '../../../common/ui/inputs'
import { singlePress } from '../../../common/ui/singlePress'
import { Toggle } from '../../../common/uiHelper/behaviours/Toggle'
import { DiagnosisAutoComplete } from './DiagnosisAutoComplete'
import { codeIn, nameIn } from './diagnosisController'
import { Comment, CommentButton, Ratings, type RowProps } from './Ratings'

function objectionTo({ controller, row }: RowProps): string | undefined {
  if (controller.isDuplicate(row)) return 'CLINICAL_DIAGNOSIS_TWICE_KEY'
  if (controller.lacksName(row)) return 'CLINICAL_DIAGNOSIS_NAME_MISSING_KEY'
  if (row.isValidAnswer()) return undefined
  if (controller.allowOnlyCodedDiagnosis) return 'CLINICAL_DIAGNOSIS_CHOOSE_KEY'
  return controller.isOnDevice ? 'CLINICAL_DIAGNOSIS_ACCEPT_TEXT_KEY' : 'CLINICAL_DIAGNOSIS_CHOOSE_OR_ACCEPT_KEY'
}

const NameInput = observer(({ controller, row }: RowProps) => {
  const isRefused = controller.isDuplicate(row) || controller.lacksName(row)
  const isWrong = isRefused || (controller.allowOnlyCodedDiagnosis && !row.isValidAnswer())
  const attributes = {
    className: classNames(isWrong && 'illegalValue', row.isNonCodedAnswer && 'active'),
    value: nameIn(row),
    onChange: (text: string) => controller.type(row, text),
  }
  if (controller.isOnDevice) return <Input autoComplete="off" {...attributes} />
  return (
    <DiagnosisAutoComplete
      {...attributes}
      index={row}
      isChosen={Boolean(codeIn(row))}
      source={term => controller.getDiagnosis({ term })}
      responseMap={data => controller.cleanOutDiagnosisList({ data })}
      onSelect={(chosenIn, lookup) => controller.choose(chosenIn, { lookup })}
    />
  )
})

export const NewDiagnosis = observer(({ controller, row }: RowProps) => {
  const translate = useTranslate()
  const objection = objectionTo({ controller, row })
  return (
    <li className="new-diagnosis">
      <Field label={translate('CLINICAL_DIAGNOSIS_NAME_KEY')} error={objection && translate(objection)}>
        <div className="parts">
          <NameInput controller={controller} row={row} />
          {!controller.allowOnlyCodedDiagnosis && (
            <Toggle
              className={classNames('choice', !row.isValidAnswer() && 'illegalValue')}
              disabled={Boolean(codeIn(row))}
              value={row.isNonCodedAnswer}
              onChange={() => controller.toggleAccepted(row)}
            >
              {translate('CLINICAL_DIAGNOSIS_ACCEPT_KEY')}
            </Toggle>
          )}
        </div>
      </Field>
      <Ratings controller={controller} row={row} />
      <div className="signs">
        <CommentButton row={row} />
        {!row.isEmpty() && (
          <Button
            kind="quiet"
            danger
            className="sign"
            icon="fa-times"
            aria-label={translate('CLINICAL_REMOVE_KEY', { name: nameIn(row) })}
            onClick={singlePress(() => controller.remove(row))}
          />
        )}
      </div>
      <Comment controller={controller} row={row} />
    </li>
  )
})
