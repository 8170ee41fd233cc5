import { observer } from 'mobx-react-lite'
import { primaryDiagnosisFirst } from '../../../common/displayControls/diagnosis/primaryDiagnosisFirst'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import { NotShown } from '../../../common/page/load/Loaded'
import { screen } from '../../../common/page/screen'
import { useTranslate } from '../../../common/page/translation'
import { Card } from '../../../common/ui/page'
import '../boards.css'
import './diagnosis.css'
import { DiagnosisController } from './diagnosisController'
import { NewDiagnosis } from './NewDiagnosis'
import { SavedDiagnosis } from './SavedDiagnosis'
import { keyOf } from './shown'

interface Props {
  controller: DiagnosisController
}

const SavedList = observer(({ controller, title, rows }: Props & { title: string; rows: readonly Diagnosis[] }) => {
  const translate = useTranslate()
  const shown = primaryDiagnosisFirst(rows.filter(({ voided }) => !voided))
  if (shown.length === 0) return null
  return (
    <Card flush title={translate(title)}>
      <ul className="diagnoses">
        {shown.map(row => (
          <SavedDiagnosis key={keyOf(row)} controller={controller} row={row} />
        ))}
      </ul>
    </Card>
  )
})

const Saved = observer(({ controller }: Props) => {
  const { lacksSavedDiagnoses, pastDiagnoses, savedDiagnosesFromCurrentEncounter: current } = controller.consultation
  if (lacksSavedDiagnoses)
    return <NotShown state="failed" failed="CLINICAL_DIAGNOSES_NOT_READ_KEY" onRetry={() => controller.readAgain()} />
  return (
    <>
      <SavedList controller={controller} title="CLINICAL_DIAGNOSIS_CURRENT_KEY" rows={current} />
      <SavedList controller={controller} title="CLINICAL_DIAGNOSIS_PAST_KEY" rows={pastDiagnoses} />
      {controller.isOnDevice && <NotShown state="notOnDevice" notOnDevice="CLINICAL_DIAGNOSES_ON_DASHBOARD_KEY" />}
    </>
  )
})

const New = observer(({ controller }: Props) => {
  const { allowOnlyCodedDiagnosis, isOnDevice } = controller
  if (isOnDevice && allowOnlyCodedDiagnosis)
    return <NotShown state="notOnDevice" notOnDevice="CLINICAL_DIAGNOSIS_NEEDS_ONLINE_KEY" />
  return (
    <>
      <ul className="diagnoses">
        {controller.rows.map(row => (
          <NewDiagnosis key={keyOf(row)} controller={controller} row={row} />
        ))}
      </ul>
      {isOnDevice && <NotShown state="notOnDevice" notOnDevice="CLINICAL_DIAGNOSIS_FREE_TEXT_ONLY_KEY" />}
      {controller.lacksStatuses && (
        <NotShown
          state="failed"
          failed="CLINICAL_DIAGNOSIS_STATUSES_NOT_READ_KEY"
          onRetry={() => controller.readStatuses()}
        />
      )}
    </>
  )
})

export const DiagnosisBoard = screen(
  DiagnosisController,
  observer(({ controller }: Props) => (
    <main className="board">
      <Card flush title={useTranslate()('CLINICAL_DIAGNOSES_NEW_KEY')}>
        <New controller={controller} />
      </Card>
      <Saved controller={controller} />
    </main>
  )),
)
